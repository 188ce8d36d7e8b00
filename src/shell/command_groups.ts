/*
 * Sorts buttons that the page already holds into their menu groups and puts drawn icons on the
 * advanced commands. Two tables drive it, one of element ids by group and one of strokes by
 * command; the emptied container is removed last. The ids are checked against UiElements by the
 * type checker, so a misspelt one does not compile.
 */
import type { App } from './app.ts'
import type { UiElements } from './elements.ts'

/** Buttons that move into a group of the output menu, in this order; what stands there already comes after them. */
const commandGroups = {
  modifyHistoryCommands: ['undoSessionEdit', 'redoSessionEdit'],
  modifyTransformCommands: [
    'moveSelectionPointToPoint',
    'copySelectionPointToPoint',
    'rotate3dTool',
    'orient3PtTool',
    'resetSelectionTransform',
  ],
  modifyGeometryCommands: [
    'trimCurveTool',
    'splitCurveTool',
    'duplicateSurfaceEdgeTool',
    'reverseDirectionTool',
  ],
  modifyStructureCommands: [
    'groupSelection',
    'ungroupSelection',
    'explodeSurfacesPreviewButton',
    'joinSurfacesPreviewButton',
  ],
  outputMarkupAnalysisCommands: [
    'directionAnalysisTool',
    'nakedEdgeAnalysisTool',
    'batchMeasurementSizeTool',
  ],
} as const satisfies { readonly [Group in keyof UiElements]?: readonly (keyof UiElements)[] }

/** Strokes of the line icons, on a square of 24 units. */
const advancedCommandIcons: Readonly<Record<string, readonly string[]>> = {
  'align-left': ['M5 4v16', 'M8 8h11M8 16h8', 'M8 8l3-2M8 8l3 2'],
  'align-right': ['M19 4v16', 'M5 8h11M8 16h8', 'M16 8l-3-2M16 8l-3 2'],
  'align-top': ['M4 5h16', 'M8 8v11M16 8v8', 'M8 8l-2 3M8 8l2 3'],
  'align-bottom': ['M4 19h16', 'M8 5v11M16 8v8', 'M8 16l-2-3M8 16l2-3'],
  'distribute-x': ['M4 5v14M20 5v14', 'M7 12h10', 'M10 9l-3 3 3 3M14 9l3 3-3 3'],
  'distribute-y': ['M5 4h14M5 20h14', 'M12 7v10', 'M9 10l3-3 3 3M9 14l3 3 3-3'],
  'offset-curve': ['M4 15c4-8 9-10 16-8', 'M4 19c4-8 9-10 16-8'],
  rebuild: ['M4 17c4-9 9-11 16-10', 'M4 17l4-7 5 2 7-5', 'M8 10h.1M13 12h.1'],
}

const svgNamespace = 'http://www.w3.org/2000/svg'

export function createCommandGroups({ ui }: App) {
  function arrangeCommandGroups() {
    // Prepending an element that is already in the page moves it, listeners included. All ids of a
    // group go in one call, since prepending them one by one would reverse their order.
    for (const [group, ids] of Object.entries(commandGroups))
      ui[group as keyof typeof commandGroups].prepend(...ids.map((id) => ui[id]))
    for (const button of ui.advancedModelingCommands.querySelectorAll<HTMLElement>(
      '[data-advanced-command]',
    )) {
      const strokes = advancedCommandIcons[button.dataset.advancedCommand!]
      // A command without strokes in the table stays as it is, and a button that has an icon gets
      // no second one.
      if (strokes && !button.querySelector('svg')) button.prepend(lineIcon(strokes))
    }
    // Its buttons have just moved out.
    ui.selectEditTools.remove()
  }

  return { arrangeCommandGroups }
}

/**
 * SVG elements need their namespace: made with plain createElement they would not be drawn. In
 * these coordinates 'M5 4v16' runs from (5, 4) down to (5, 20).
 */
function lineIcon(strokes: readonly string[]): SVGSVGElement {
  const icon = document.createElementNS(svgNamespace, 'svg')
  icon.setAttribute('viewBox', '0 0 24 24')
  icon.setAttribute('aria-hidden', 'true')
  for (const stroke of strokes) {
    const path = document.createElementNS(svgNamespace, 'path')
    path.setAttribute('d', stroke)
    icon.append(path)
  }
  return icon
}
