/*
 * Applies a properties form to the selected roots and to all they draw, as one recorded edit.
 * applyProperties first asks for a layer plan, then reads the full state of each target and
 * derives a second list with the form applied. Both lists go into the history entry, and
 * writeStates puts either one onto the objects, so undo is redo with the lists swapped. States are
 * written whole, including values the form did not change.
 */
import type { Object3D, Sprite } from 'three'
import type { App } from '../app.ts'
import { dataOf } from '../display/core/user_data_keys.ts'
import type { ColorRecord } from '../model_loading/records.ts'
import { drawColorFromHex } from '../shell/core/colors.ts'
import type { AttributeEdits } from './attribute_edits.ts'
import { type AttributeRecord, putAttributes } from './core/attribute_records.ts'
import { performEdit } from './core/edit_history.ts'
import type { PropertiesForm } from './core/properties_form.ts'
import { isSameColor, type LabelColors } from './label_colors.ts'
import { type createLayerAssignment, layerRefusals } from './layer_assignment.ts'
import type { SelectionQueries } from './selection_queries.ts'

/** Everything about an object that the properties can change. */
interface ObjectState {
  /**
   * Each state carries its object, so a list of states can be written without any other lookup.
   */
  readonly object: Object3D
  readonly name: string
  readonly attributes: AttributeRecord
  readonly userStrings: unknown
  readonly color: string | undefined
  /** What a text is painted in; undefined for everything else. */
  readonly labelColor: ColorRecord | undefined
  readonly hidden: boolean
  /** Undefined while the file decides. */
  readonly lock: boolean | undefined
}

/** Changes name, layer, colour, visibility, lock and custom attributes as one edit. */
export function createPropertiesEdit(
  { session, loading, edit }: App,
  queries: SelectionQueries,
  { changeAndRefresh, refreshAfterAttributeEdit }: AttributeEdits,
  { planFor }: ReturnType<typeof createLayerAssignment>,
  { paintLabel }: LabelColors,
) {
  /** The roots and everything they draw. */
  function targetsOf(roots: readonly Object3D[]): Object3D[] {
    // The Set drops repeats, as when a root is drawable itself or two roots share a drawn object.
    // No target is then read or written twice.
    return [...new Set(roots.flatMap((root) => [root, ...loading.collectDrawableObjects(root)]))]
  }

  /** Why the properties could not be changed; empty when they were. */
  function applyProperties(roots: readonly Object3D[], form: PropertiesForm): string {
    // The plan is asked for even when the layer stays the same, so a refusal also stops a form
    // that changes only a name or a colour.
    const plan = planFor(form.layerIndex, roots)
    if (!plan.ok) {
      return plan.reason === 'invalid-layer'
        ? '所选目标图层已不可用，请重新选择。'
        : layerRefusals[plan.reason]
    }
    const records = new Map(plan.changes.map(({ object, after }) => [object, after]))
    // All states are read before anything is written, as undo depends on them.
    const before = targetsOf(roots).map(readState)
    const after = before.map((state) => {
      const attributes = records.get(state.object) ?? state.attributes
      // The order matters: the form's values are spread last to win over the old ones, and
      // withLabelColor needs the finished colour and attributes to compare with the former ones.
      const changed = withLabelColor(state, { ...state, attributes, ...commonState(form) })
      // Name and custom attributes belong to a single selected root. What it draws gets the common
      // values only, and several roots keep their own texts.
      return roots.length === 1 && state.object === roots[0] ? withOwnTexts(changed, form) : changed
    })
    const refusal = performEdit(
      {
        label: `修改${roots.length > 1 ? `${roots.length}个` : '物件'}属性`,
        redo: () => writeStates(roots, after, before),
        undo: () => writeStates(roots, before, after),
      },
      edit.recordSessionEdit,
    )
    return refusal && '属性修改无法建立撤销记录，已恢复原状态。'
  }

  // An empty colour becomes undefined, which means no colour of its own, so the colour in the
  // attributes applies again.
  const commonState = ({ color, visible, locked }: PropertiesForm) => ({
    color: color || undefined,
    hidden: !visible,
    lock: locked,
  })

  /** A text in another colour than its object had was given it by the user, and keeps it unless a colour is chosen here. */
  function withLabelColor(before: ObjectState, after: ObjectState): ObjectState {
    const painted = before.labelColor
    const former = shownColor(before)
    // A red text on a red object moved to a blue layer turns blue with it. A green text on that
    // object stays green, unless the form names a colour.
    const follows = painted && (after.color || (former && isSameColor(painted, former)))
    return follows ? { ...after, labelColor: shownColor(after) } : after
  }

  const shownColor = ({ color, attributes }: ObjectState) =>
    color ? drawColorFromHex(color) : attributes?.drawColor

  /** The custom attributes stand in two places; the search reads those of the attributes. */
  function withOwnTexts(state: ObjectState, { name: typedName, userStrings }: PropertiesForm): ObjectState {
    // An empty entry keeps the present name, and the attributes then get no name from here either.
    const name = typedName || state.name
    const texts = userStrings && { userStrings }
    // Builds a new record instead of changing the old one, which the former state still refers to.
    // A missing text spreads to nothing.
    const attributes = { ...state.attributes, ...texts, ...(typedName && { name }) } as AttributeRecord
    return { ...state, ...texts, name, attributes }
  }

  // Attributes and custom attributes are held by reference, not copied. Changing such a record in
  // place would also change what undo writes back.
  function readState(object: Object3D): ObjectState {
    const { attributes, userStrings, tavikObjectColorOverride: color, tavikLabelRecipe } = dataOf(object)
    const { hiddenObjects, objectLockOverrides } = session.loading
    const hidden = hiddenObjects.has(object)
    return {
      object,
      name: object.name,
      attributes,
      userStrings,
      color,
      labelColor: tavikLabelRecipe?.drawColor,
      hidden,
      lock: objectLockOverrides.get(object),
    }
  }

  function writeStates(
    roots: readonly Object3D[],
    states: readonly ObjectState[],
    former: readonly ObjectState[],
  ): boolean {
    // Checked for all roots before the first write: if one has left the current model, the step
    // gives false and none of the objects is touched.
    if (!roots.every((root) => loading.isDescendantOf(root, session.loading.currentModel))) return false
    // The second callback writes the opposite list, which puts back the state from before this
    // step, whether the step is a redo or an undo.
    return changeAndRefresh(
      () => states.forEach(writeState),
      () => former.forEach(writeState),
      () => refreshAfterAttributeEdit(roots, [], { keepLocked: true }),
    )
  }

  function writeState(state: ObjectState) {
    const { object, name, userStrings } = state
    object.name = name
    dataOf(object).userStrings = userStrings as never
    // Name and custom attributes go to the object alone, whereas the look also goes to its parts,
    // so they do not differ from it.
    for (const shown of [object, ...queries.partsOf(object)]) writeLook(shown, state)
  }

  function writeLook(object: Object3D, { attributes, color, labelColor, hidden, lock }: ObjectState) {
    const { hiddenObjects, objectLockOverrides } = session.loading
    putAttributes(object, attributes)
    dataOf(object).tavikObjectColorOverride = color
    // The cast rests on the rule that only texts have a label colour; for everything else it is
    // undefined and nothing is painted.
    if (labelColor) paintLabel(object as Sprite, labelColor)
    if (hidden) hiddenObjects.add(object)
    else hiddenObjects.delete(object)
    // Undefined must remove the entry and not be stored as a value, so that the object has no
    // override and the file decides again.
    if (lock === undefined) objectLockOverrides.delete(object)
    else objectLockOverrides.set(object, lock)
  }

  return { targetsOf, applyProperties }
}

export type PropertiesEdit = ReturnType<typeof createPropertiesEdit>
