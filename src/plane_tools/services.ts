import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { SectionSnapshot } from '../base/view/section_snapshot.ts'
import type { SectionOrientation } from '../display/records.ts'

/** What the folders above may call. */
export interface PlaneToolsServices {
  // Section plane

  /** Menu entry: the create dialog, or the panel of the placed plane. */
  openSectionPlaneFeature(): void

  openSectionPlaneCreateDialog(): void

  closeSectionPlaneCreateDialog(options?: { restoreFocus?: boolean }): void

  startSectionPlaneDrawing(orientation: SectionOrientation): void

  closeSectionPanel(): void

  /** Reads the panel into the state and cuts again. */
  applySectionPanelInputs(options?: { rebuildMaterials?: boolean }): void

  /** Cuts as deep as it is typed so far, where that makes sense. */
  previewTypedDepth(): void

  /** The plane as it is stored with a view. */
  sectionSnapshot(): SectionSnapshot

  /** Places the plane as a stored view had it, or takes it away. Answers what the user should know about it, if anything. */
  restoreSectionPlane(stored: SectionSnapshot): string

  /** Switches the placed plane's cut off or on and says so; its place is kept. */
  toggleSectionPlane(): void

  /** The panel's reset: the plane back to the middle of the model, cutting, not flipped, without a depth of its own. */
  recenterSectionPlane(): void

  /** Deletes the placed plane; false without one. */
  deleteSectionPlane(options?: { announce?: boolean }): boolean

  // Workplane

  startWorkplanePick(mode: 'object' | 'three-point'): void

  /** Offers a tap to the running pick; true when it was used. */
  handleWorkplanePickTap(tap: PointerRecord): boolean

  /** Hides the panel and ends a running pick. */
  closeWorkplanePanel(): void

  /** Makes the world's XY plane the workplane, and drops a running pick. */
  restoreWorldWorkplane(): void
}
