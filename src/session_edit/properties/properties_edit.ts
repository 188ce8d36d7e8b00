import type { Object3D, Sprite } from 'three'
import type { ColorRecord } from '../../base/model/decoded_objects.ts'
import { dataOf } from '../../base/model/object_data.ts'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import { drawColorFromHex } from '../../base/view/colors.ts'
import type { App } from '../app.ts'
import type { AttributeRecord } from '../core/attribute_records.ts'
import type { PropertiesForm } from '../core/properties_form.ts'
import { isSameColor } from '../core/same_values.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { LabelColors } from '../labels/label_colors.ts'
import type { StepOutcome } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { AttributeEdits } from './attribute_edits.ts'
import { type createLayerAssignment, layerRefusals } from './layer_assignment.ts'

/** Everything about an object that the properties can change. */
interface ObjectState {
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

interface StateChange {
  readonly object: Object3D
  readonly before: ObjectState
  readonly after: ObjectState
}

const reversed = ({ object, before, after }: StateChange): StateChange => ({
  object,
  before: after,
  after: before,
})

const isRecolouring = ({ before, after }: StateChange) =>
  after.attributes === before.attributes &&
  after.name === before.name &&
  after.userStrings === before.userStrings &&
  after.hidden === before.hidden &&
  after.lock === before.lock

/** Changes name, layer, colour, visibility, lock and custom attributes as one edit. */
export function createPropertiesEdit(
  { session, opened, selection, edit }: App,
  queries: SelectionQueries,
  { writeAttributes, changeAndRefresh }: AttributeEdits,
  { planFor }: ReturnType<typeof createLayerAssignment>,
  { paintLabel }: LabelColors,
  { changeEach }: EditSteps,
) {
  /** The roots and everything they draw. */
  function targetsOf(roots: readonly Object3D[]): Object3D[] {
    const targets = new Set<Object3D>()
    for (const root of roots) {
      targets.add(root)
      for (const drawn of opened.collectDrawableObjects(root)) targets.add(drawn)
    }
    return [...targets]
  }

  /** Why the properties could not be changed; empty when they were, null when they are as the form says already. */
  function applyProperties(roots: readonly Object3D[], form: PropertiesForm): string | null {
    const plan = form.layerIndex === null ? null : planFor(form.layerIndex, roots)
    if (plan && !plan.ok) {
      return plan.reason === 'invalid-layer'
        ? '所选目标图层已不可用，请重新选择。'
        : layerRefusals[plan.reason]
    }
    const records = new Map<Object3D, AttributeRecord>()
    if (plan?.changesLayer) for (const { object, after } of plan.changes) records.set(object, after)
    const only = roots.length === 1 ? roots[0] : null
    const changes = targetsOf(roots).map((object) => {
      const before = readState(object)
      const attributes = records.get(object) ?? before.attributes
      const after = withLabelColor(before, withForm(before, attributes, form))
      return { object, before, after: object === only ? withOwnTexts(after, form) : after }
    })
    const items = selection.currentSelectionItems()
    const refusal = edit.performEdit({
      label: `修改${roots.length > 1 ? `${roots.length}个` : '物件'}属性`,
      redo: () => writeStates(roots, changes, items),
      undo: () => writeStates(roots, changes.map(reversed), items),
    })
    return refusal === 'unchanged' ? null : refusal && '属性未能修改，请重试。'
  }

  /** Only unlocked objects get here: without a lock in the form they stay as free as they are. */
  const withForm = (
    { name, userStrings, color: ownColor, labelColor, hidden, lock }: ObjectState,
    attributes: AttributeRecord,
    { color, visible, locked }: PropertiesForm,
  ): ObjectState => ({
    name,
    attributes,
    userStrings,
    color: color === null ? ownColor : color || undefined,
    labelColor,
    hidden: visible === null ? hidden : !visible,
    lock: locked || lock,
  })

  /** A text in another colour than its object had was given it by the user, and keeps it unless a colour is chosen here. */
  function withLabelColor(before: ObjectState, after: ObjectState): ObjectState {
    const painted = before.labelColor
    const former = shownColor(before)
    const isChosen = after.color && after.color !== before.color
    const follows = painted && (isChosen || (former && isSameColor(painted, former)))
    return follows ? { ...after, labelColor: shownColor(after) } : after
  }

  const shownColor = ({ color, attributes }: ObjectState) =>
    color ? drawColorFromHex(color) : attributes?.drawColor

  /** The custom attributes stand in two places; the search reads those of the attributes. */
  function withOwnTexts(state: ObjectState, { name: typedName, userStrings }: PropertiesForm): ObjectState {
    const isRenamed = typedName !== '' && typedName !== (state.attributes?.name || state.name)
    const changed = { ...(userStrings && { userStrings }), ...(isRenamed && { name: typedName }) }
    if (Object.keys(changed).length === 0) return state
    return { ...state, ...changed, attributes: { ...state.attributes, ...changed } as AttributeRecord }
  }

  function readState(object: Object3D): ObjectState {
    const { attributes, userStrings, tavikObjectColorOverride: color, tavikLabelRecipe } = dataOf(object)
    const { hiddenObjects, objectLockOverrides } = session.opened
    const hidden = hiddenObjects.has(object)
    return {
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
    changes: readonly StateChange[],
    selectionItems: readonly SelectionItem[],
  ): StepOutcome {
    const shown = queries.shownInsteadOf(roots)
    return changeAndRefresh(
      () => roots,
      () => changeEach(changes, writeState),
      () => edit.reselectObjects(shown, 'mixed', { preserveView: true, selectionItems }),
      { onlyColors: changes.every(isRecolouring) },
    )
  }

  /**
   * Writes what the edit changed, and nothing else. What the user has hidden, shown, locked or unlocked since stays that way.
   * The parts of an object that came apart since follow it.
   */
  function writeState({ object, before, after }: StateChange): boolean {
    const { hiddenObjects, objectLockOverrides: locks } = session.opened
    const data = dataOf(object)
    const shown = [object, ...queries.partsOf(object)]
    let isChanged = false
    if (after.attributes !== before.attributes)
      isChanged = writeAttributes({ object, before: before.attributes, after: after.attributes })
    if (after.name !== before.name) object.name = after.name
    if (after.userStrings !== before.userStrings) data.userStrings = after.userStrings as never
    if (after.color !== before.color) {
      for (const part of shown) dataOf(part).tavikObjectColorOverride = after.color
      isChanged = true
    }
    if (after.labelColor && !isSameColor(after.labelColor, before.labelColor)) {
      paintLabel(object as Sprite, after.labelColor)
      isChanged = true
    }
    for (const part of shown) {
      if (after.hidden !== before.hidden && hiddenObjects.has(part) === before.hidden) {
        opened.setHidden(part, after.hidden)
        isChanged = true
      }
      if (after.lock !== before.lock && locks.get(part) === before.lock) {
        opened.setLockOverride(part, after.lock)
        isChanged = true
      }
    }
    return isChanged
  }

  return { targetsOf, applyProperties }
}

export type PropertiesEdit = ReturnType<typeof createPropertiesEdit>
