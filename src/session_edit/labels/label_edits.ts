import type { Object3D, Sprite } from 'three'
import { dataOf, type ShownAnnotation } from '../../base/model/object_data.ts'
import { oncePerPass } from '../../base/model/once_per_pass.ts'
import { drawColorFromHex } from '../../base/view/colors.ts'
import type { App } from '../app.ts'
import { findLabelSprite, keepsScreenSize, type LabelTarget, labelTargetOf } from '../core/label_target.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { EditRefusal, StepOutcome } from '../records.ts'

/** What a label shows, and how. */
export interface LabelState {
  readonly owner: Object3D
  readonly text: string
  /** In pixels for labels of constant size on the screen, else in model units. */
  readonly size: number
  readonly color: string
}

const refusals: Readonly<Record<Exclude<EditRefusal, 'failed'>, string>> = {
  unchanged: '所选标注没有改动',
  'not-recorded': '当前撤销记录不可用，没有修改',
}

/** Changes texts, sizes and colours of labels, for this session only. All labels of an edit change, or none does. */
export function createLabelEdits(
  { session, shell, display, opened, navigation, selection, edit, notices }: App,
  { changeEach }: EditSteps,
) {
  /** Asked by every part of the page that shows texts, after each change of a selection that is mostly panels. */
  const selectedLabels = oncePerPass(
    () => session.opened.renderPassCache,
    () => session.opened.selectionItems,
    (items) => labelTargetsOf(items.flatMap(({ roots }) => roots)),
  )

  /** The annotations among these objects whose labels can be changed, and how many are locked. */
  function labelTargetsOf(objects: readonly Object3D[]): { targets: LabelTarget[]; lockedCount: number } {
    const owners = [...new Set(objects.filter(opened.isAnnotationObject).map(opened.annotationOwnerOf))]
    const targets = owners.flatMap((owner) => labelTargetOf(owner, opened.objectTypeOf(owner)) ?? [])
    const free = targets.filter(({ owner }) => !opened.isEffectivelyLocked(owner))
    return { targets: free, lockedCount: targets.length - free.length }
  }

  const stateOf = ({ owner, size, color }: LabelTarget): LabelState => ({
    owner,
    text: opened.findAnnotationText(owner),
    size,
    color,
  })

  /** Changes labels as one undo entry; false when that was not possible, and everything is as it was. */
  function editLabels(
    label: string,
    targets: readonly LabelTarget[],
    change: (state: LabelState, target: LabelTarget) => LabelState,
  ): boolean {
    const before = targets.map(stateOf)
    let after = before
    const undo = () => retrace(after, before)
    const redo = () => retrace(before, after)
    const refusal = edit.performEdit({ label, undo, redo }, () => {
      try {
        drawLabels(
          before,
          targets.map((target, index) => change(before[index]!, target)),
        )
      } finally {
        // As they can be read again: a size may have been rounded. What goes wrong now is taken back from there, too.
        after = before.map(({ owner }) => currentStateOf(owner)!)
      }
      return !after.every((state, index) => isSameLabel(state, before[index]!))
    })
    if (refusal && refusal !== 'failed') shell.showToast(refusals[refusal])
    return !refusal
  }

  function currentStateOf(owner: Object3D): LabelState | null {
    const target = labelTargetOf(owner, opened.objectTypeOf(owner))
    return target && stateOf(target)
  }

  /** Takes back what an edit changed. A text that was replaced since keeps its new words. */
  function retrace(from: readonly LabelState[], to: readonly LabelState[]): StepOutcome {
    const former: LabelState[] = []
    const next: LabelState[] = []
    const changes = from.map((state, index) => ({ object: state.owner, from: state, to: to[index]! }))
    const outcome = changeEach(changes, (step) => {
      const current = currentStateOf(step.object)
      const changed = current && { ...current, ...changedBy(step, current) }
      if (!changed || isSameLabel(current, changed)) return false
      former.push(current)
      next.push(changed)
      return true
    })
    if (next.length > 0) drawLabels(former, next)
    return outcome
  }

  function drawLabels(from: readonly LabelState[], to: readonly LabelState[]) {
    if (!changeLabels(from, to)) throw new Error('A label could not be drawn')
  }

  /** False when one of the labels could not be made; then all look as before. */
  function changeLabels(from: readonly LabelState[], to: readonly LabelState[]): boolean {
    // A selected label is drawn larger, and in another colour.
    display.restoreBaseMaterials()
    const changed = rebuildLabels(to)
    if (!changed) rebuildLabels(from)
    opened.refreshIndexedPlaces(to.map(({ owner }) => owner))
    display.invalidateVisibleBounds()
    selection.refreshSelectedNames()
    display.runMaterialPass()
    // What a giant label pushed out of the camera's depth comes back when it is undone.
    navigation.updateCameraClipRange()
    display.runAnnotationLabelPass()
    display.scheduleAnnotationLodUpdate(true)
    selection.renderSelectionDetails()
    notices.tell('componentsChanged')
    return changed
  }

  function rebuildLabels(states: readonly LabelState[]): boolean {
    try {
      return states.every(rebuildLabel)
    } catch (error) {
      console.error('[Tavik session edit] label could not be drawn', error)
      return false
    }
  }

  function rebuildLabel({ owner, text, size, color }: LabelState): boolean {
    const sprite = findLabelSprite(owner)
    if (!sprite || !text.trim()) return false
    const data = dataOf(sprite)
    const { options, drawColor } = data.tavikLabelRecipe!
    const screenSpace = keepsScreenSize(sprite)
    const sized = screenSpace ? { pixelHeight: size, fontHeight: size } : { worldHeight: size }
    const drawn = opened.createLabelSprite(text, drawColorFromHex(color, drawColor), {
      ...options,
      ...sized,
      rawText: text,
    })
    takeLook(sprite, drawn)
    writeAnnotationText(sprite, text, screenSpace ? 1 : size / (options.worldHeight || size))
    display.refreshPlanarLabelProxy(sprite)
    opened.reindexLabel(sprite, text)
    return true
  }

  /** Only what the annotation itself is made of: a block around it has no text. */
  function writeAnnotationText(sprite: Sprite, text: string, growth: number) {
    const owner = opened.annotationOwnerOf(sprite)
    for (let node: Object3D | null = sprite; node; node = node === owner ? null : node.parent) {
      const data = dataOf(node)
      data.annotationText = text
      if (data.annotation) data.annotation = withText(data.annotation, text, growth)
    }
  }

  return {
    labelTargetsOf,
    selectedLabels: () => opened.withPassCache(selectedLabels),
    stateOf,
    editLabels,
    changeLabels,
  }
}

/** The fields that differ between two states, where the label still has what it had in the first. */
function changedBy(
  { from, to }: { readonly from: LabelState; readonly to: LabelState },
  current: LabelState,
): Partial<LabelState> {
  const fields = (['text', 'size', 'color'] as const).filter(
    (field) => from[field] !== to[field] && current[field] === from[field],
  )
  return Object.fromEntries(fields.map((field) => [field, to[field]]))
}

const isSameLabel = (one: LabelState, other: LabelState) =>
  one.text === other.text && one.size === other.size && one.color === other.color

export type LabelEdits = ReturnType<typeof createLabelEdits>

/** The label stays the same object; picture, size and recipe come from a new one. */
function takeLook(sprite: Sprite, drawn: Sprite) {
  const data = dataOf(sprite)
  const { attributes, objectType, tavikScreenDesiredScale: former } = data
  // In a scaled block the scale of the block was taken out.
  const inBlock = former && data.tavikBaseLabelScale ? data.tavikBaseLabelScale[1] / former[1] : 1
  const formerMaterial = sprite.material
  sprite.material = drawn.material
  sprite.center.copy(drawn.center)
  sprite.scale.copy(drawn.scale).multiplyScalar(inBlock)
  Object.assign(data, dataOf(drawn), { attributes, objectType })
  data.tavikBaseMaterial = sprite.material
  data.tavikBaseLabelScale = sprite.scale.toArray()
  formerMaterial.dispose()
}

/** A new record: placements of a block may share the old one. */
function withText(annotation: ShownAnnotation, text: string, growth: number): ShownAnnotation {
  const changed = { ...annotation, text, rawText: text }
  if (!('style' in changed)) return changed
  // The style's height is without the scale of its dimension, the label's is with it.
  const style = changed.style && { ...changed.style, textHeight: changed.style.textHeight * growth }
  return { ...changed, plainTextWithFields: text, style }
}
