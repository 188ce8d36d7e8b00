/*
 * Builds the parts of the display and merges their methods into one object. The order of creation
 * follows the dependencies: a part that others need is made first and handed to them, as viewModes
 * is to the materials, edges, section and quad views. For everything else the parts reach one
 * another through the display in `app`, when a method runs. Objects in the scene are not made here
 * but in createSceneObjects, which is called separately.
 */
import { createAnnotationDisplay } from './annotation_display.ts'
import type { App } from './app.ts'
import { createBoundsProxies } from './bounds_proxies.ts'
import { createEdgeTaskTracker } from './core/edge_tasks.ts'
import { createMaterialPool } from './core/material_pool.ts'
import { createDisplayModeMaterials } from './display_mode_materials.ts'
import { createEdgeLines } from './edge_lines.ts'
import { createEdgeMaterials } from './edge_materials.ts'
import { createEdgeOverlays } from './edge_overlays.ts'
import { createFileLights } from './file_lights.ts'
import { hearNotices } from './heard_notices.ts'
import { createHighlight } from './highlight.ts'
import { createLabelLod } from './label_lod.ts'
import { createLayerRefresh } from './layer_refresh.ts'
import { createLights } from './lights.ts'
import { createMainRender } from './main_render.ts'
import { createAnalysedEdges } from './merged/analysed_edges.ts'
import { createStaticBatches } from './merged/static_batches.ts'
import { createViewBatches } from './merged/view_batches.ts'
import type { DisplayParts } from './parts.ts'
import { createPictureLines } from './picture_lines.ts'
import { createPlanarLabels } from './planar_labels.ts'
import { createQuadMaterials } from './quad_materials.ts'
import { createQuadRender } from './quad_render.ts'
import { createRedraw } from './redraw.ts'
import { createRenderPasses } from './render_passes.ts'
import { createSceneBounds } from './scene_bounds.ts'
import { createSection } from './section/section.ts'
import { createSelectionPasses } from './selection_passes.ts'
import { createSettingsApplication } from './settings/apply.ts'
import { createShaderWarmUp } from './shader_warm_up.ts'
import { createShownGizmo } from './shown_gizmo.ts'
import { createViewModes } from './view_modes.ts'
import { createViewportColorMaterials } from './viewport_color_materials.ts'
import { createWorkplaneGrid } from './workplane_grid.ts'
import { createWorldGrid } from './world_grid.ts'

export function createDisplay(app: App): DisplayParts {
  const redraw = createRedraw(app)
  const edgeTaskTracker = createEdgeTaskTracker()
  // One pool for both the viewport colours and the display mode materials.
  const materialPool = createMaterialPool()
  const viewModes = createViewModes(app)
  const viewportColors = createViewportColorMaterials(app, materialPool, viewModes)
  const fileLights = createFileLights(app)
  // Gets the same fileLights whose methods are merged below, because the records of the lights
  // live in that instance's closure; a second instance would know of no lights.
  const lights = createLights(app, fileLights)
  const edgeLines = createEdgeLines(app)
  const analysedEdges = createAnalysedEdges(app)
  const edgeOverlays = createEdgeOverlays(
    app,
    edgeLines,
    createEdgeMaterials(app, viewModes),
    analysedEdges,
    viewModes,
  )
  // Takes a function that makes batches, not finished ones, so createViewBatches decides when a
  // set is made. Each set gets the same edgeOverlays.
  const batches = createViewBatches(app, () => createStaticBatches(app, edgeOverlays))
  const modeMaterials = createDisplayModeMaterials(app, materialPool, viewportColors, viewModes)
  const highlight = createHighlight(app)
  const quadMaterials = createQuadMaterials(app, modeMaterials, highlight, viewModes)
  const boundsProxies = createBoundsProxies(app)
  const section = createSection(app, viewModes)
  const worldGrid = createWorldGrid(app)
  const { createWorkplaneGridLines, setWorkplane } = createWorkplaneGrid(app)
  // The handlers look up the display's methods only when a notice arrives, so they can be
  // registered before the object below exists.
  hearNotices(app)
  // Where two parts have a method of the same name, the later one silently wins, so names must
  // stay unique across parts. Parts created right inside this literal are those that no other part
  // takes as an argument.
  return {
    ...redraw,
    ...createMainRender(app, lights, batches, boundsProxies),
    ...boundsProxies,
    ...modeMaterials,
    ...viewModes,
    ...createQuadRender(app, quadMaterials, batches, viewModes, redraw),
    ...highlight,
    ...createSelectionPasses(app),
    ...lights,
    ...fileLights,
    ...edgeLines,
    ...edgeOverlays,
    ...batches,
    ...createLayerRefresh(app),
    ...createPictureLines(app, redraw),
    ...createPlanarLabels(app),
    ...createLabelLod(app, app.opened),
    ...createAnnotationDisplay(app),
    ...createSceneBounds(app),
    ...createShownGizmo(app),
    ...section,
    ...createRenderPasses(app),
    ...createSettingsApplication(app),
    ...worldGrid,
    setWorkplane,
    showAnalysedEdges: analysedEdges.showAnalysedEdges,
    // Uses the instances made above, so the section, world grid and workplane lines it creates
    // belong to the methods handed out here.
    createSceneObjects() {
      section.createSectionObjects()
      worldGrid.createWorldGridGroup()
      createWorkplaneGridLines()
      createShaderWarmUp(app).scheduleShaderWarmUp()
      app.ui.canvas.addEventListener('webglcontextrestored', () => {
        // Merged objects and the outline of a cut keep their data on the graphics card only.
        batches.disposeStaticBatches()
        // The outline is cleared and rebuilt at once, whereas the merged objects are only dropped
        // here.
        section.clearSectionCaps()
        section.rebuildSectionCaps()
      })
    },
    edgeTaskTracker,
  }
}
