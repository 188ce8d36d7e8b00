import { Color, type Mesh } from 'three'
import { resolveColorSource } from '../base/model/color_sources.ts'
import { dataOf } from '../base/model/object_data.ts'
import { colorRecordToHex, isSixDigitColor, toHexColor } from '../base/view/colors.ts'
import { blackOrWhiteOn, contrastBetween, lineColorOn } from '../base/view/contrast.ts'
import {
  clampEdgeWidth,
  type DisplaySettings,
  defaultDisplaySettings,
  effectiveEdgeColor,
} from '../base/view/settings_record.ts'
import type { App } from './app.ts'
import {
  createEdgeLineMaterial,
  type EdgeLineMaterial,
  type EdgeLineStyle,
} from './core/edge_line_material.ts'
import { entryOf } from './core/entry_of.ts'
import type { ViewModes } from './view_modes.ts'

const plainOpacity = 0.82
/** Of what stands around the selection and is to be made out, no more. */
const ghostOpacity = 0.35
/** Edges of selected objects are darker than the surface in the selection colour, or they would drown in it. */
const selectedShade = new Color('#24130a')
const selectedShadeShare = 0.42
const fallbackLayerColor = '#000000'
const white = new Color(0xffffff)
/** To white; with less, lines leave of an object in their own colour no more than its silhouette. */
const leastEdgeContrast = 1.25

/** How lines show the colour of an object or layer. */
interface LineColors {
  /** In views that draw no surfaces. */
  readonly alone: string
  readonly onSurfaces: string
}

/** The materials of edge lines: for each colour one, and one that the section cuts, since all objects of a colour share them. */
export function createEdgeMaterials({ session, opened }: App, { drawnMode }: Pick<ViewModes, 'drawnMode'>) {
  const settings = () => session.shell.displaySettings
  const plainMaterials = materialsOfStates()
  const selectedMaterials = materialsOfStates()
  // These hold until the next refresh of the edges, for which every object asks.
  const layerColors = new Map<number, string>()
  const shownColors = new Map<string, LineColors>()

  function edgeMaterialFor(mesh: Mesh, { selected = false, ghosted = false } = {}): EdgeLineMaterial {
    const color = selected ? 'selected' : edgeColorOf(mesh)
    const isCut = session.display.sectionCutObjects.has(mesh)
    const ofState = (selected ? selectedMaterials : plainMaterials)[2 * +isCut + +ghosted]!
    let material = ofState.get(color)
    if (!material) {
      material = createEdgeLineMaterial(selected ? selectedEdgeStyle(settings()) : plainStyle(color, ghosted))
      if (isCut) material.clippingPlanes = session.display.sectionClippingPlanes
      ofState.set(color, material)
    }
    return material
  }

  function plainStyle(color: string, ghosted: boolean): EdgeLineStyle {
    return {
      color: new Color(color),
      opacity: ghosted ? ghostOpacity : plainOpacity,
      width: clampEdgeWidth(settings().modelEdgeWidth),
    }
  }

  function edgeColorOf(mesh: Mesh): string {
    if (!settings().modelEdgeFollowLayerColor) return effectiveEdgeColor(settings())
    const isAlone = drawnMode() === 'wireframe'
    const own = (isAlone && ownColorOf(mesh)) || layerColorOf(opened.layerIndexOf(mesh))
    const { alone, onSurfaces } = entryOf(shownColors, own, () => {
      const isPale = contrastBetween(new Color(own), white) < leastEdgeContrast
      return {
        alone: lineColorOn(settings().backgroundColor, own),
        onSurfaces: isPale ? effectiveEdgeColor(settings()) : own,
      }
    })
    return isAlone ? alone : onSurfaces
  }

  const layerColorOf = (layerIndex: number) =>
    entryOf(layerColors, layerIndex, () => {
      const fileColor = colorRecordToHex(opened.modelLayers()[layerIndex]?.color, fallbackLayerColor)
      return toHexColor(session.opened.layerSessionColors.get(layerIndex) ?? fileColor, fallbackLayerColor)
    })

  /** That the user gave the object; else the file's, unless the user gave its layer another one. */
  function ownColorOf(mesh: Mesh): string | null {
    const { tavikObjectColorOverride: chosen, attributes } = dataOf(mesh)
    if (isSixDigitColor(chosen)) return chosen
    const isOfFile =
      resolveColorSource(attributes) === 'object' &&
      !session.opened.layerSessionColors.has(opened.layerIndexOf(mesh))
    return isOfFile ? colorRecordToHex(attributes?.drawColor, null) : null
  }

  /** Brings a changed width or selection colour to the lines; another edge colour is another material. */
  function restyleEdgeMaterials() {
    for (const { uniforms } of allOf(plainMaterials))
      uniforms.width.value = clampEdgeWidth(settings().modelEdgeWidth)
    const { color, rimColor, width } = selectedEdgeStyle(settings())
    for (const { uniforms } of allOf(selectedMaterials)) {
      uniforms.color.value = color
      uniforms.rimColor.value = rimColor
      uniforms.width.value = width
    }
  }

  function disposeEdgeMaterials() {
    for (const material of allOf(plainMaterials)) material.dispose()
    for (const ofState of plainMaterials) ofState.clear()
  }

  return {
    edgeMaterialFor,
    forgetColors() {
      layerColors.clear()
      shownColors.clear()
    },
    restyleEdgeMaterials,
    disposeEdgeMaterials,
  }
}

/** Half of the width is the rims on both sides: a façade often has the selection colour, but never light and dark in one line. */
export function selectedEdgeStyle({
  selectedObjectColor,
  modelEdgeWidth,
}: DisplaySettings): Required<Pick<EdgeLineStyle, 'color' | 'rimColor' | 'opacity' | 'width'>> {
  const color = new Color(selectedObjectColor || defaultDisplaySettings.selectedObjectColor)
  color.lerp(selectedShade, selectedShadeShare)
  return {
    color,
    rimColor: blackOrWhiteOn(color),
    opacity: 1,
    width: 2 * Math.max(2, clampEdgeWidth(modelEdgeWidth) + 0.75),
  }
}

/** By their colours: whole ones, ghosted, cut, and both. Each object of a large model asks for its own. */
const materialsOfStates = () => Array.from({ length: 4 }, () => new Map<string, EdgeLineMaterial>())

const allOf = (materials: ReturnType<typeof materialsOfStates>) =>
  materials.flatMap((ofState) => [...ofState.values()])

export type EdgeMaterials = ReturnType<typeof createEdgeMaterials>
