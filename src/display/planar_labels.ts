import {
  Color,
  DoubleSide,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  type Sprite,
  type SpriteMaterial,
  type Texture,
} from 'three'
import type { AnnotationRecord, ColorRecord } from '../base/model/decoded_objects.ts'
import { dataOf } from '../base/model/object_data.ts'
import { rgbToHex } from '../base/view/colors.ts'
import { lineColorOn } from '../base/view/contrast.ts'
import { installTextDepthBias } from '../base/view/shader_patches.ts'
import { isOnlyLetters } from '../open_model/core/label_layout.ts'
import type { App, Module } from './app.ts'
import { labelPlaneSize } from './core/annotation_policy.ts'
import { labelBasis } from './core/dimension_reading.ts'
import { entryOf } from './core/entry_of.ts'

/** A text stands off the plane that it lies in by this share of its height, within these limits, in millimetres. */
const LIFT = 0.002
const SMALLEST_LIFT = 0.05
const LARGEST_LIFT = 0.5

/**
 * The loader's labels always face the viewer. Texts of a drawing lie in a plane, so each gets a flat stand-in there; the display
 * then shows one of the two.
 */
export function createPlanarLabels({ session, opened, display }: App) {
  const materials = new WeakMap<Texture, MeshBasicMaterial>()
  const geometries = new Map<string, PlaneGeometry>()
  /** By the colours of the file: thousands of texts have the same few. */
  let letterColors = { ground: '', known: new Map<number, Color>() }

  function buildPlanarLabelProxies() {
    display.modelChanged()
    const labels: Sprite[] = []
    session.opened.currentModel?.traverse((node) => {
      if (dataOf(node).tavikLabelRecipe) labels.push(node as Sprite)
    })
    for (const label of labels) addProxy(label)
  }

  function addProxy(label: Sprite) {
    const owner = opened.annotationOwnerOf(label)
    const { annotation, objectType = 'Annotation' } = dataOf(owner)
    const basis = annotation && 'plane' in annotation ? labelBasis(annotation as AnnotationRecord) : null
    if (!basis || !label.material.map) return

    const proxy = new Mesh()
    proxy.name = `${objectType}原始平面文字`
    Object.assign(dataOf(proxy), {
      attributes: dataOf(label).attributes,
      objectType,
      tavikPlanarLabelProxy: true,
      tavikLabelSource: label,
    })
    dataOf(label).tavikPlanarLabelProxy = proxy
    refreshPlanarLabelProxy(label)
    const millimeters = opened.millimetersPerModelUnit() ?? 1
    const lift = Math.min(LARGEST_LIFT, Math.max(SMALLEST_LIFT, proxy.scale.y * millimeters * LIFT))
    proxy.position.copy(label.position).addScaledVector(basis.z, lift / millimeters)
    proxy.quaternion.setFromRotationMatrix(new Matrix4().makeBasis(basis.x, basis.y, basis.z))
    proxy.renderOrder = label.renderOrder
    label.parent!.add(proxy)
  }

  function refreshPlanarLabelProxy(label: Sprite) {
    display.modelChanged()
    const proxy = dataOf(label).tavikPlanarLabelProxy as Mesh | undefined
    if (proxy && label.material.map) {
      const { width, height } = labelPlaneSize(label)
      proxy.geometry = planeAround(label)
      proxy.material = planeMaterial(label.material.map)
      proxy.scale.set(width, height, 1)
      dataOf(proxy).tavikBaseMaterial = proxy.material
      dataOf(proxy).tavikBaseLabelScale = [width, height, 1]
      dataOf(proxy).tavikLabelGrowth = 1
    }
    colorLetters(label)
  }

  function colorLetters(label: Sprite) {
    const { tavikLabelRecipe: recipe, tavikPlanarLabelProxy: proxy } = dataOf(label)
    if (!recipe || !isOnlyLetters(recipe.options)) return
    const color = letterColorOf(recipe.drawColor)
    for (const shown of [label, proxy as Mesh | undefined]) {
      const material = shown && ((dataOf(shown).tavikBaseMaterial ?? shown.material) as SpriteMaterial)
      if (!material || material.color.equals(color)) continue
      material.color.copy(color)
      // Merged texts have the colour of each, and take it again for a new version.
      material.needsUpdate = true
    }
  }

  function letterColorOf(drawColor: ColorRecord): Color {
    const { backgroundColor } = session.shell.displaySettings
    if (letterColors.ground !== backgroundColor) letterColors = { ground: backgroundColor, known: new Map() }
    const { r, g, b } = drawColor
    return entryOf(
      letterColors.known,
      (r << 16) | (g << 8) | b,
      () => new Color(lineColorOn(backgroundColor, rgbToHex(drawColor))),
    )
  }

  /** Equal labels share their picture, and then also what shows it. */
  function planeMaterial(map: Texture): MeshBasicMaterial {
    let material = materials.get(map)
    if (!material) {
      material = new MeshBasicMaterial({
        map,
        transparent: true,
        side: DoubleSide,
        depthWrite: false,
        alphaTest: 0.03,
        polygonOffset: true,
        polygonOffsetFactor: -4,
        polygonOffsetUnits: -4,
        toneMapped: false,
      })
      installTextDepthBias(material, 'tavik-planar-annotation-depth-bias-v1')
      materials.set(map, material)
    }
    return material
  }

  /** A unit square whose origin is the point of the label that stands at the text point. */
  function planeAround({ center: { x, y } }: Sprite): PlaneGeometry {
    const key = `${x} ${y}`
    let geometry = geometries.get(key)
    if (!geometry) {
      geometry = new PlaneGeometry().translate(0.5 - x, 0.5 - y, 0)
      geometries.set(key, geometry)
    }
    return geometry
  }

  return { buildPlanarLabelProxies, refreshPlanarLabelProxy, colorLetters } satisfies Module
}
