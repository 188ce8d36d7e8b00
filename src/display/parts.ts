import type { Camera, Object3D, Sprite } from 'three'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { DisplayServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface DisplayParts extends DisplayServices {
  /** Chooses size and detail of annotation texts for the camera. */
  runAnnotationScalePass(): void

  /** Decides which labels the current camera shows. Call it through `runAnnotationScalePass`. */
  updateAnnotationLabelLod(): void

  /** The owners of all selected annotations. */
  selectedAnnotationRoots(): Set<Object3D>

  /** Gives a text that is nothing but letters its own colour, or one that is seen on the background, as lines get it. */
  colorLetters(label: Sprite): void

  /** Texts of the model were sized, turned, shown or left out for the camera. */
  textsPlaced(): void

  /** Draws the scene as if the display mode were another one; call it through `runQuadDisplayModePass`. */
  renderInDisplayMode(mode: DisplayMode, camera: Camera, options?: { dynamicBounds?: boolean }): void

  /** Frees the boxes that stand in for the model while the view moves. */
  forgetNavigationBoxes(): void

  /** Forgets them and their model. */
  disposeStaticBatches(): void

  /** They are compared with the whole model again before the next frame, whatever `restyle` and `replace` say. */
  invalidateStaticBatches(): void

  /** Objects of the model came or went: what is known of all of them together is found out anew. */
  forgetObjectList(): void

  /** Gives an object its material for the display mode and shows it. */
  applyDisplayModeMaterial(object: Object3D): void

  /** The same for many, of which those that look alike share the work. */
  applyDisplayMaterials(objects: Iterable<Object3D>): void

  /** The same for every renderable; wrapped by `runDisplayModePass`. */
  rebuildDisplayMaterialsInSteps(options?: { refreshHighlights?: boolean }): Generator<void, void>

  /** The same for those who look at each object anyway. They call `end` when none wears anything else any more. */
  beginRestoring(): { restore(object: Object3D): void; end(): void }

  /**
   * Draws selection, locks and ghosting over the base materials. `letGo`: nothing else changed than that these are no longer selected
   * and others are, and there is no annotation among them.
   */
  applyHighlightMaterials(options?: { letGo?: readonly Object3D[] }): void

  /** The same, limited to what a selection change touched where that is enough; wrapped by `runMaterialPass`. */
  fastHighlightPass(): void

  /** The visibility pass, skipped where a selection change cannot matter; wrapped by `runVisibilityPass`. */
  fastVisibilityPass(changed?: readonly Object3D[]): void

  /** Runs a material pass as if these objects were the whole model. */
  restrictMaterialPass(objects: readonly Object3D[], pass: () => void): void

  clearFileLights(): void

  /** Sets the lights for a display mode, by default that of the settings. */
  applyDisplayModeLights(mode?: DisplayMode): void

  /** Takes colours and width of the edges from the settings. */
  refreshEdgeMaterials(): void

  /** Gives the edges new materials after the follow-layer-colour switch. */
  disposeEdgeMaterialCaches(): void

  /** Removes every edge line. */
  disposeModelEdges(options?: { preserveOwner?: boolean }): void

  /** Closes the cut anew if anything about it has changed. */
  rebuildSectionCaps(): void

  rebuildWorldGrid(): void

  resetAnnotationLod(): void
}
