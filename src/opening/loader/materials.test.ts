/*
 * Dresses bare meshes through DocumentMaterials and looks at the materials they get. The helper
 * dress makes one mesh per record, waits for picturesArrived and returns the materials with the
 * warnings. No picture is really loaded: each test passes a loadImage that decides the size, the
 * delay or the failure for every address, including the sky that all these documents have.
 */
import { ClampToEdgeWrapping, Mesh, type MeshPhysicalMaterial, RepeatWrapping, Texture } from 'three'
import { expect, test, vi } from 'vitest'
import { attributesOf, materialRecord } from '../../../tests/support/decoded_records.ts'
import type { LoadWarning, MaterialRecord, TextureRecord } from '../../base/model/decoded_document.ts'
import { SharedMaterials } from '../core/shared_materials.ts'
import { DocumentMaterials } from './materials.ts'

/**
 * By default the picture repeats along U (0) and is clamped along V (1), so a mix-up of the two
 * axes would show.
 */
const texture = (type: string, url: string, more: Partial<TextureRecord> = {}): TextureRecord => ({
  type,
  wrapU: 0,
  wrapV: 1,
  wrapW: 0,
  repeat: [2, 3],
  image: { url },
  ...more,
})

/**
 * Width and height are all that the size check reads of an image.
 */
const pictureOf = (side: number): Texture => new Texture({ width: side, height: side } as HTMLImageElement)

/** Dresses one mesh per material record and waits for the pictures. */
async function dress(materials: MaterialRecord[], loadImage = async (_address: string) => pictureOf(64)) {
  const warnings: LoadWarning[] = []
  const renderEnvironment = { type: 'renderEnvironment', image: 'sky', name: '' } as const
  const tables = { materials, layers: [], renderEnvironment }
  const made = new DocumentMaterials(tables, new SharedMaterials(), warnings, loadImage)
  const dressed = materials.map((_, materialIndex) => {
    const mesh = new Mesh()
    mesh.userData = { attributes: attributesOf('mesh', { materialIndex }) }
    made.dress(mesh)
    return mesh.material as unknown as MeshPhysicalMaterial
  })
  // Before this the materials exist but their picture slots are still empty.
  await made.picturesArrived()
  return { dressed, warnings }
}

test('each picture is loaded once; materials with pictures stay apart and share the sky', async () => {
  const loadImage = vi.fn(async (_address: string) => pictureOf(64))
  const { dressed, warnings } = await dress(
    [
      materialRecord('A', { textures: [texture('Diffuse', 'wood'), texture('PBR_SheenTint', 'tint')] }),
      materialRecord('B', { textures: [texture('Diffuse', 'wood'), texture('Transparency', 'holes')] }),
    ],
    loadImage,
  )
  const [wood, perforated] = dressed
  // Five uses lead to three loads: wood and the sky serve both materials, and tint is never asked
  // for because its type has no slot.
  expect(loadImage.mock.calls.flat().sort()).toEqual(['holes', 'sky', 'wood'])
  expect(wood).not.toBe(perforated)
  expect(wood!.map).toMatchObject({ wrapS: RepeatWrapping, wrapT: ClampToEdgeWrapping, colorSpace: 'srgb' })
  expect(wood!.map!.repeat.toArray()).toEqual([2, 3])
  expect(wood).toMatchObject({ transparent: false, userData: { tavikHasColorTexture: true } })
  expect(perforated).toMatchObject({ transparent: true, alphaMap: expect.any(Texture) })
  // The sky is one texture for both, whereas a colour picture is cloned for each material.
  expect(wood!.envMap).toBe(perforated!.envMap)
  expect(warnings).toMatchObject([
    { type: 'no conversion', message: expect.stringContaining('PBR_SheenTint') },
  ])
})

test('the sky of the file is mirrored also when a picture of the material arrives after it', async () => {
  const sky = pictureOf(64)
  // Arrives some 5 ms after the sky, when the slot for reflections is already taken.
  const own = new Promise<Texture>((resolve) => setTimeout(() => resolve(pictureOf(64)), 5))
  const { dressed } = await dress(
    [materialRecord('chrome', { textures: [texture('Emap', 'own')] })],
    (address) => (address === 'sky' ? Promise.resolve(sky) : own),
  )
  expect(dressed[0]!.envMap).toBe(sky)
})

test('a large sky is mirrored as a small picture, the same in all materials', async () => {
  // Stands in for the page's canvas, which does not exist here; the reduced size is written to it.
  const canvas = { width: 0, height: 0, getContext: () => ({ drawImage() {} }) }
  vi.stubGlobal('document', { createElement: () => canvas })
  const { dressed } = await dress([materialRecord('chrome'), materialRecord('glass')], async () =>
    pictureOf(5000),
  )
  vi.unstubAllGlobals()
  expect(dressed[0]!.envMap!.image).toMatchObject({ width: 2048, height: 2048 })
  expect(dressed[1]!.envMap).toBe(dressed[0]!.envMap)
})

test('a picture that cannot be read leaves the colour of the material', async () => {
  const { dressed } = await dress(
    [materialRecord('A', { textures: [texture('Diffuse', 'broken')] })],
    async () => {
      throw new Error('no image')
    },
  )
  // The sky fails to load as well, hence no reflections either.
  expect(dressed[0]).toMatchObject({ map: null, envMap: null })
  expect(dressed[0]!.color.r).toBeCloseTo(100 / 255)
})

test('pictures that no phone has the memory for are left out', async () => {
  const huge = Array.from({ length: 20 }, (_, index) => `huge ${index}`)
  const { dressed, warnings } = await dress(
    ['endless', ...huge].map((name) => materialRecord(name, { textures: [texture('Diffuse', name)] })),
    async (address) => pictureOf(address === 'endless' ? 12_000 : address === 'sky' ? 64 : 5000),
  )
  // The endless picture has 144,000,000 pixels, more than the whole allowance of 100,663,296. The
  // sky takes 4096, then four pictures of 25,000,000 each fit and the fifth does not. That makes 1
  // + 16 = 17 warnings.
  expect(dressed.map(({ map }) => map !== null)).toEqual([false, ...huge.map((_, index) => index < 4)])
  expect(warnings).toHaveLength(17)
})

test('a fully clear physical material stays visible', async () => {
  const none = { specular: 0, subsurface: 0, sheen: 0, anisotropic: 0, anisotropicRotation: 0 }
  const coat = { clearcoat: 0, clearcoatRoughness: 0 }
  const baseColor = { r: 1, g: 0.5, b: 0, a: 1 }
  const pbr = { supported: true, baseColor, metallic: 0, roughness: 0.1, opacity: 0, ...none, ...coat }
  const { dressed } = await dress([materialRecord('glass', { pbrSupported: true, transparency: 1, pbr })])
  // One minus the transparency would give an opacity of 0, so this case gets 0.2 instead.
  expect(dressed[0]).toMatchObject({ opacity: 0.2, transmission: 1, transparent: true })
  // The base colour already runs from 0 to 1 and replaces the diffuse colour without being divided
  // by 255.
  expect(dressed[0]!.color.toArray()).toEqual([1, 0.5, 0])
})
