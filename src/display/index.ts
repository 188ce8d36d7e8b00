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
import { createForgetModel } from './forget_model.ts'
import { createHighlight } from './highlight.ts'
import { createLayerRefresh } from './layer_refresh.ts'
import { createLights } from './lights.ts'
import { createMainRender } from './main_render.ts'
import { createAnalysedEdges } from './merged/analysed_edges.ts'
import { createStaticBatches } from './merged/static_batches.ts'
import { createViewBatches } from './merged/view_batches.ts'
import { createPictureLines } from './picture_lines.ts'
import { createPlanarLabels } from './planar_labels.ts'
import { createQuadMaterials } from './quad_materials.ts'
import { createQuadRender } from './quad_render.ts'
import { createRedraw } from './redraw.ts'
import { createSection } from './section/section.ts'
import { createSelectionPasses } from './selection_passes.ts'
import type { DisplayServices } from './services.ts'
import { createShaderWarmUp } from './shader_warm_up.ts'
import { createViewModes } from './view_modes.ts'
import { createViewportColorMaterials } from './viewport_color_materials.ts'
import { createWorkplane } from './workplane.ts'
import { createWorldGrid } from './world_grid.ts'

export function createDisplay(app: App): DisplayServices {
  const redraw = createRedraw(app)
  const edgeTaskTracker = createEdgeTaskTracker()
  const materialPool = createMaterialPool()
  const viewModes = createViewModes(app)
  const viewportColors = createViewportColorMaterials(app, materialPool, viewModes)
  const fileLights = createFileLights(app)
  const lights = createLights(app, fileLights)
  const edgeLines = createEdgeLines(app)
  const edgeOverlays = createEdgeOverlays(
    app,
    edgeLines,
    createEdgeMaterials(app, viewModes),
    createAnalysedEdges(app),
    viewModes,
  )
  const batches = createViewBatches(app, () => createStaticBatches(app, edgeOverlays))
  const modeMaterials = createDisplayModeMaterials(app, materialPool, viewportColors, viewModes)
  const highlight = createHighlight(app)
  const quadMaterials = createQuadMaterials(app, modeMaterials, highlight, viewModes)
  const boundsProxies = createBoundsProxies(app)
  const section = createSection(app, viewModes)
  const workplane = createWorkplane(app)
  const worldGrid = createWorldGrid(app)
  return {
    ...createForgetModel(app),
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
    ...createAnnotationDisplay(app),
    ...section,
    ...workplane,
    ...worldGrid,
    createSceneObjects() {
      section.createSectionObjects()
      workplane.createWorkplaneGrid()
      worldGrid.createWorldGridGroup()
      createShaderWarmUp(app).scheduleShaderWarmUp()
      app.ui.canvas.addEventListener('webglcontextrestored', () => {
        // Merged objects and the outline of a cut keep their data on the graphics card only.
        batches.disposeStaticBatches()
        section.clearSectionCaps()
        section.rebuildSectionCaps()
      })
    },
    edgeTaskTracker,
  }
}
