import { Color, type Mesh } from 'three'
import type { App } from '../app.ts'
import { colorRecordToHex, toHexColor } from '../shell/core/colors.ts'
import {
  defaultDisplaySettings,
  effectiveEdgeColor,
  effectiveEdgeWidth,
} from '../shell/core/settings_record.ts'
import {
  createEdgeLineMaterial,
  type EdgeLineMaterial,
  type EdgeLineStyle,
} from './core/edge_line_material.ts'

const plainOpacity = 0.82
/** Edges of selected objects are darker than the surface in the selection colour, or they would drown in it. */
const selectedShade = new Color('#24130a')
const selectedShadeShare = 0.42
const fallbackLayerColor = '#000000'

/** The materials of edge lines: one for each colour, since all objects of a colour share it. */
export function createEdgeMaterials({ session, loading }: App) {
  const settings = () => session.shell.displaySettings
  const plainMaterials = new Map<string, EdgeLineMaterial>()
  let selectedMaterial: EdgeLineMaterial | null = null

  function edgeMaterialFor(mesh: Mesh, { selected = false } = {}): EdgeLineMaterial {
    if (selected) {
      selectedMaterial ??= createEdgeLineMaterial(selectedStyle())
      return selectedMaterial
    }
    const color = edgeColorOf(mesh)
    let material = plainMaterials.get(color)
    if (!material) {
      const width = effectiveEdgeWidth(settings())
      material = createEdgeLineMaterial({ color: new Color(color), opacity: plainOpacity, width })
      plainMaterials.set(color, material)
    }
    return material
  }

  function edgeColorOf(mesh: Mesh): string {
    if (!settings().modelEdgeFollowLayerColor) return effectiveEdgeColor(settings())
    const layerIndex = loading.layerIndexOf(mesh)
    const fileColor = colorRecordToHex(loading.modelLayers()[layerIndex]?.color, fallbackLayerColor)
    return toHexColor(session.loading.layerSessionColors.get(layerIndex) ?? fileColor, fallbackLayerColor)
  }

  function selectedStyle(): EdgeLineStyle {
    const color = new Color(settings().selectedObjectColor || defaultDisplaySettings.selectedObjectColor)
    return {
      color: color.lerp(selectedShade, selectedShadeShare),
      opacity: 1,
      width: Math.max(2, effectiveEdgeWidth(settings()) + 0.75),
    }
  }

  /** Brings a changed width or selection colour to the lines; another edge colour is another material. */
  function restyleEdgeMaterials() {
    for (const { uniforms } of plainMaterials.values()) uniforms.width.value = effectiveEdgeWidth(settings())
    if (!selectedMaterial) return
    const { color, width } = selectedStyle()
    selectedMaterial.uniforms.color.value = color
    selectedMaterial.uniforms.width.value = width
  }

  function disposeEdgeMaterials() {
    for (const material of plainMaterials.values()) material.dispose()
    plainMaterials.clear()
  }

  return { edgeMaterialFor, restyleEdgeMaterials, disposeEdgeMaterials }
}

export type EdgeMaterials = ReturnType<typeof createEdgeMaterials>
