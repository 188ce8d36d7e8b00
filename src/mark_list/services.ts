import type { Object3D } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type {
  MarkedComponent,
  MarkupRecord,
  MeasurementMark,
  ObjectBinding,
} from '../base/markup/markup_record.ts'
import type { MarkedView } from '../base/view/named_view_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { MarkBindings } from './bindings.ts'
import type { MarkupPlaces } from './markup_places.ts'
import type { MarkupHolder, MarkupStroke } from './records.ts'

/** What the folders above may call. */
export interface MarkListServices {
  // Which markups there are; the caller asks for a redraw

  /** Puts markups into the list that are not there yet. */
  addMarkups(markups: readonly MarkupRecord[]): void

  /** Takes markups out of the list, and out of the selection. */
  removeMarkups(markups: readonly MarkupRecord[]): void

  /** Another markup takes the place of this one. */
  replaceMarkup(markup: MarkupRecord, other: MarkupRecord): void

  /** Stored markups take the place of all others; `savedAspect`: width by height of the view that they were stored with. */
  restoreMarkups(stored: readonly MarkupRecord[], savedAspect: number, holder: MarkupHolder): void

  /** The markup of this id. */
  findMarkup(id: string): MarkupRecord | null

  // What does not stand yet

  /** The arrow or screen leader that a finger draws right now; null for none. */
  drawStroke(stroke: MarkupStroke | null): void

  /** The text of a new mark is being written, which will go there; null when no more. */
  writeTextAt(place: Partial<MarkupRecord> | null): void

  /** What was typed of it so far; empty when none is being written. */
  textBeingWritten(): string

  // Which of them lie in storage

  /** These lie in storage now, as they are. */
  noteStoredMarkups(markups: readonly Pick<MarkupRecord, 'id'>[], holder: MarkupHolder): void

  /** It does so, with this holder or any, and was not changed since. */
  isMarkupStored(markup: MarkupRecord, holder?: MarkupHolder): boolean

  /** Runs a change of places that is none of the user's: what lies in storage is known to do so afterwards. */
  keepStored(move: () => void): void

  // Selection of markups

  /** That markup becomes the whole markup selection; an empty id clears it. */
  selectMarkup(id: string): void

  /** These markups become the selection, the first one the primary. */
  selectMarkups(ids: readonly string[]): void

  /** The selected markups in the order of the list. */
  selectedMarkups(): MarkupRecord[]

  /** Those of the selected marks that are measurements. */
  selectedMeasurements(): MeasurementMark[]

  /** Empties the markup selection. */
  clearMarkupSelection(): void

  // What they are about, and where they stand

  /** Where the marks stand in a view now. */
  readonly places: MarkupPlaces

  /** What is fixed on the screen is about this component. */
  assignMarkups(markups: readonly MarkupRecord[], component: MarkedComponent): void

  /** It was drawn in this view, and points right in it alone. */
  noteDrawnIn(markups: readonly MarkupRecord[], view: MarkedView): void

  /** Markups whose view is back, seen in the single view with this width by height, point again at what they pointed at. */
  fitMarkups(markups: readonly MarkupRecord[], savedAspect: number): void

  /** When the single view, or one of the four, gets another width by height: what points at a panel goes on pointing at it. */
  moveMarkupsWithView(formerAspect: number, aspect: number, quadView?: ViewKey): void

  // What they are bound to

  /** Where bound points and normals are now, and on which objects. */
  readonly bindings: MarkBindings

  /** Ties a world point to an object; null when the object's matrix cannot be inverted. */
  bindPointToObject(object: Object3D, point: Point3): ObjectBinding | null

  /** The object's id in the file, else its scene uuid, else an empty text. */
  bindingObjectKey(object: Object3D | null | undefined): string

  /** True when the markup is bound to an object that was removed in the session, or tells the radius of what is no circle any more. */
  isMarkupOnRemovedObject(markup: MarkupRecord): boolean

  /** A mark also goes while this says so of it. */
  countAsGone(isGone: (markup: MarkupRecord) => boolean): void
}
