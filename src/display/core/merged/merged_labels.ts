import { type BufferAttribute, Mesh, type SpriteMaterial, type Texture, Vector4 } from 'three'
import { setLabelView } from '../../../base/view/shader_patches.ts'
import { placeOfMost } from '../place_of_most.ts'
import { keepDepthOrder } from './depth_order.ts'
import { dropAfterUpload } from './index_list.ts'
import { labelMaterials, mostPages } from './label_material.ts'
import { indicesPerLabel, type Label, labelQuads } from './label_quads.ts'
import type { MergeKind, MergeTraits } from './merged_set.ts'

/** Four vertices each: 16 bits do for their numbers. */
const mostLabels = 16_000

interface LabelTraits extends MergeTraits {
  readonly material: SpriteMaterial
  readonly materialVersion: number
  readonly renderOrder: number
}

const materialOf = ({ material }: Label) => material as SpriteMaterial

/** Texts of the model, each as its own material would draw it. */
export const mergedLabels: MergeKind<Label, LabelTraits> = {
  capacity: mostLabels,

  traitsOf(label, former) {
    const material = materialOf(label)
    const { map, depthTest, version: materialVersion } = material
    const { renderOrder } = label
    if (
      former?.material === material &&
      former.materialVersion === materialVersion &&
      former.renderOrder === renderOrder
    )
      return former
    if (!map) return null
    const pages = Math.floor(pageNumberOf(map) / mostPages)
    const key = `${renderOrder} ${depthTest} ${pages}`
    return { key, content: {}, size: 1, material, materialVersion, renderOrder }
  },

  merge(parts) {
    const labels = parts.map(({ source }) => source)
    const maps = labels.map((label) => materialOf(label).map!)
    // Of each source the texture that came last: it sends what was painted since the others were drawn.
    const pages = [...new Map(maps.map((map) => [map.source, map])).values()]
    const origin = placeOfMost(labels)
    const { quads, anchors } = labelQuads(labels, origin, pages)
    for (const attribute of Object.values(quads.attributes)) dropAfterUpload(attribute as BufferAttribute)

    const { depthTest } = materialOf(labels[0]!)
    const material = depthTest ? labelMaterials.amongObjects : labelMaterials.behindNothing
    const drawable = new Mesh(quads, material)
    drawable.renderOrder = labels[0]!.renderOrder
    // Labels of constant size reach out of any bounds.
    drawable.frustumCulled = false
    const places = anchors.map((center, number) => ({
      start: number * indicesPerLabel,
      count: indicesPerLabel,
      center,
    }))
    keepDepthOrder(drawable, quads, places, (renderer, camera) => {
      setLabelView(renderer.getViewport(viewport).w, camera)
      material.uniforms.pages.value = pages
      material.uniformsNeedUpdate = true
    })
    // A closed model must not be held on to.
    drawable.onAfterRender = () => {
      material.uniforms.pages.value = []
    }
    return { drawable, origin }
  },
}

const viewport = new Vector4()

const pageNumbers = new WeakMap<object, number>()
let pageCount = 0

/** Textures of one source are one to the graphics card. */
function pageNumberOf({ source }: Texture): number {
  const number = pageNumbers.get(source) ?? pageCount++
  pageNumbers.set(source, number)
  return number
}
