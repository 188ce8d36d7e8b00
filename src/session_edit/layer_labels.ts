import type { Object3D, Sprite } from 'three'
import type { App } from '../app.ts'
import { isOwnedMaterial, markOwnedMaterial } from '../display/core/material_slots.ts'
import { dataOf } from '../display/core/user_data_keys.ts'
import type { ColorRecord } from '../model_loading/records.ts'
import { drawColorFromHex } from '../shell/core/colors.ts'
import { resolveColorSource } from './core/color_sources.ts'

/** The colour of a text is painted into its picture, so a text that takes the colour of another layer is drawn anew. */
export function createLayerLabels({ session, loading, display }: App) {
  function rebuildLayerColoredLabels(roots: readonly Object3D[]) {
    for (const root of roots) {
      root.traverse((node) => {
        const color = dataOf(node).tavikLabelRecipe && colorFromLayer(node)
        if (color) recolorLabel(node as Sprite, color)
      })
    }
  }

  /** Null for a label with a colour of its own. */
  function colorFromLayer(label: Object3D): ColorRecord | null | undefined {
    const attributes = dataOf(label).attributes ?? dataOf(loading.annotationOwnerOf(label)).attributes
    const source = resolveColorSource(attributes)
    if (source !== 'layer' && source !== 'parent') return null
    const layerIndex = loading.layerIndexOf(label)
    const chosen = source === 'layer' && session.loading.layerSessionColors.get(layerIndex)
    if (chosen) return drawColorFromHex(chosen)
    return attributes?.drawColor ?? loading.modelLayers()[layerIndex]?.color
  }

  function recolorLabel(label: Sprite, color: ColorRecord) {
    const data = dataOf(label)
    const { drawColor, rawText, options } = data.tavikLabelRecipe!
    if (isSameColor(drawColor, color)) return
    const text = (data.tavikScreenSpaceLabel ?? data.tavikWorldSpaceLabel)?.text ?? rawText
    const drawn = loading.createLabelSprite(text, color, options)
    const former = label.material
    label.material = markOwnedMaterial(drawn.material, 'layer-label')
    data.tavikBaseMaterial = label.material
    data.tavikLabelRecipe = dataOf(drawn).tavikLabelRecipe
    display.refreshPlanarLabelProxy(label)
    // The first picture may be shared with labels of the file that show the same text.
    if (isOwnedMaterial(former)) former.map?.dispose()
    former.dispose()
  }

  return { rebuildLayerColoredLabels }
}

function isSameColor(one: ColorRecord, other: ColorRecord): boolean {
  const channels = ({ r, g, b, a = 255 }: ColorRecord) => [r, g, b, a].join()
  return channels(one) === channels(other)
}
