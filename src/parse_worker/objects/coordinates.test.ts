/*
 * Builds a model in which one object of each kind reaches to an unusable place, decodes it whole,
 * and checks that just the sound objects come back. The warnings are matched by their type and by
 * the kind named in their text, so a loss that goes unreported fails as well.
 */
import { expect, test } from 'vitest'
import { decodeFile } from '../../../tests/support/decode.ts'
import { modelFile } from '../../../tests/support/fixtures.ts'

/** One object of each kind at a place that a damaged file may name, and a sound point. */
const lostObjects = (place: number) =>
  modelFile(
    `objects-at-${place}`,
    (core, document) => {
      const objects = document.objects()
      const away: [number, number, number] = [place, 0, 0]
      objects.addPoint([1, 2, 3], null)
      objects.addPoint(away, null)
      objects.addPolyline([[0, 0, 0], away], null)
      objects.addTextDot('北', away, null)
      const cloud = new core.PointCloud()
      cloud.add(away)
      objects.addPointCloud(cloud, null)
      const mesh = new core.Mesh()
      // One bad corner of three is enough to lose the whole mesh.
      for (const corner of [[0, 0, 0], [1, 0, 0], away]) mesh.vertices().add(...corner)
      mesh.faces().addTriFace(0, 1, 2)
      objects.addMesh(mesh, null)
      const light = new core.Light()
      light.location = away
      objects.add(light, new core.ObjectAttributes())
      // The block's own point is sound, so its definition stays; only the placement below is
      // unusable.
      const member = new core.Point([0, 0, 0])
      document.instanceDefinitions().add('窗', '', '', '', [0, 0, 0], [member], [new core.ObjectAttributes()])
      const block = document.instanceDefinitions().get(0)
      const placement = core.Transform.translationXYZ(...away)
      objects.addInstanceObject(new core.InstanceReference(block.id, placement), null)
    },
    place,
  )

// NaN fails any comparison, and the last number is finite and negative, so it is refused only
// where magnitudes are compared.
test.each([Number.NaN, Number.POSITIVE_INFINITY, -1.23432101234321e308])(
  'objects at %d are left out, each with its warning',
  async (place) => {
    const { objects, warnings } = await decodeFile((await lostObjects(place)).bytes)
    // The sound point, and the block's.
    expect(objects.map(({ objectType }) => objectType)).toEqual(['Point', 'Point', 'InstanceDefinition'])
    // The light is added before the block reference, yet its warning comes last: warnings need not
    // follow document order.
    expect(warnings.map(({ type, message }) => [type, /ObjectType_(\w+)/.exec(message)?.[1]])).toEqual(
      ['Point', 'Curve', 'TextDot', 'PointSet', 'Mesh', 'InstanceReference', 'Light'].map((kind) => [
        'damaged geometry',
        kind,
      ]),
    )
  },
)
