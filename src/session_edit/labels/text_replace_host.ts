/*
 * Lists the texts of the open model, brings one into view, selects many, and replaces their
 * wording. Records carry the owner's uuid as id, and each request looks the owners up afresh by
 * it, so an object that has gone since the listing is noticed instead of being edited. Replacing
 * checks every change first and passes them to changeLabels in one call. Outcomes return as an
 * answer with a notice for the user.
 */
import { type Object3D, Vector3 } from 'three'
import { dataOf } from '../../base/model/object_data.ts'
import type { SelectionItem } from '../../base/model/selection_item.ts'
import type { App, Module } from '../app.ts'
import { findLabelSprite } from '../core/label_target.ts'
import type { LabelEdits } from './label_edits.ts'

/** A text or a text dot of the open model, as find and replace sees it. */
export interface TextRecord {
  /**
   * The uuid of the annotation's owner. The record is a snapshot, so later calls find the object
   * again by this id.
   */
  readonly id: string
  readonly text: string
  readonly kind: 'text' | 'textdot'
  /**
   * Needs both an unlocked owner and a label sprite to redraw; a text without a sprite is listed
   * but not editable.
   */
  readonly editable: boolean
  readonly locked: boolean
  readonly hidden: boolean
  readonly layerName: string
}

export interface TextChange {
  readonly id: string
  /**
   * The text as it was when the change was planned. replaceTexts compares it with the present one
   * and refuses when they differ.
   */
  readonly beforeText: string
  readonly afterText: string
}

/** The notice is shown to the user; it may be empty. */
export interface TextHostAnswer {
  readonly ok: boolean
  readonly notice: string
  /**
   * Given only by a successful selectTextRecords. It counts selection items, which can be fewer
   * than the texts asked for.
   */
  readonly selectedCount?: number
}

/**
 * Doubles as the filter: annotations whose type has no entry here are left out of the search.
 */
const textKinds: Readonly<Record<string, TextRecord['kind']>> = { Text: 'text', TextDot: 'textdot' }

/** A found text says little without the room or the part that it stands in: on each side there is room for as many letters. */
const lettersAround = 24
/** The same around a text dot, in its own sizes. */
const dotsAround = 12

const refused = (notice: string): TextHostAnswer => ({ ok: false, notice })

/**
 * What find and replace asks of the model. Its changes are no steps of the undo history: the dialog takes back its last
 * replacement itself.
 */
export function createTextReplaceHost(
  { session, opened, selection, navigation }: App,
  { labelTargetsOf, stateOf, changeLabels }: LabelEdits,
) {
  /** By their ids. */
  function textOwners(): Map<string, Object3D> {
    // Annotations are traced to their owners, and the map below keeps one entry for each uuid, so
    // an owner reached twice is listed once.
    const owners = session.opened.logicalAnnotations.map(({ root }) => opened.annotationOwnerOf(root))
    const isText = (owner: Object3D) =>
      textKinds[opened.objectTypeOf(owner)] !== undefined &&
      selection.isAttachedToModel(owner) &&
      opened.findAnnotationText(owner) !== ''
    return new Map(owners.filter(isText).map((owner) => [owner.uuid, owner]))
  }

  function recordOf(owner: Object3D): TextRecord {
    const locked = opened.isEffectivelyLocked(owner)
    const sprite = findLabelSprite(owner)
    return {
      id: owner.uuid,
      text: opened.findAnnotationText(owner),
      kind: textKinds[opened.objectTypeOf(owner)]!,
      editable: !locked && sprite !== null,
      locked,
      // A text that is only too small to be read from here is not hidden.
      hidden: dataOf(sprite ?? owner).tavikBaseVisible === false,
      layerName: opened.objectLayerPath(owner),
    }
  }

  const listTextRecords = () => [...textOwners().values()].map(recordOf)

  function locateTextRecord(id: string): TextHostAnswer {
    const owner = textOwners().get(id)
    if (!owner) return refused('该文字对象已经变化，请重新查找。')
    const { text, kind, hidden, locked } = recordOf(owner)
    // A hidden or locked text cannot be selected. The view still moves to it, and the spot is
    // pointed out instead.
    const isOutOfReach = hidden || locked
    const selectionNote = isOutOfReach ? selection.leaveSelectionFor([owner]) : ''
    if (!isOutOfReach) {
      selection.selectObject(owner, text)
      selection.showSelection()
    }
    const box = selection.selectionBoundsWithLabels(owner)
    const { x, y, z } = box.getSize(new Vector3())
    // The share shrinks with the length: 6 letters give 24 / 6 = 4, so the box grows on every side
    // by four times its longest edge. The length is not zero, because textOwners drops empty
    // texts.
    const around = kind === 'textdot' ? dotsAround : lettersAround / text.length
    // expandByScalar changes the box it is called on, and pointOut below still needs the tight
    // one, hence the clone.
    selection.zoomToBox(box.clone().expandByScalar(around * Math.max(x, y, z)))
    if (!isOutOfReach) return { ok: true, notice: `已定位：${text}` }
    navigation.pointOut(box)
    // A hidden text is answered as refused, with the reason, although the view has moved; a locked
    // one counts as located.
    if (hidden) return refused(`${opened.whyHidden(opened.collectDrawableObjects(owner))}。`)
    const name = kind === 'textdot' ? '注解点' : '文字'
    return { ok: true, notice: `已定位锁定的${name}，${selectionNote}。` }
  }

  function selectTextRecords(ids: readonly string[]): TextHostAnswer {
    const owners = textOwners()
    const skipped = { 已锁定: 0, 已隐藏: 0, 已变化: 0 }
    const kinds = new Set<string>()
    const items = new Map<unknown, SelectionItem>()
    // The set drops repeated ids, so a text is neither selected nor counted as skipped twice.
    for (const id of new Set(ids)) {
      const owner = owners.get(id)
      const record = owner && recordOf(owner)
      const item = owner && selection.resolveSelectionItem(owner)
      // The first reason that fits is the one counted: a text that is both locked and hidden is
      // reported as locked.
      if (!record || !item) skipped.已变化++
      else if (record.locked) skipped.已锁定++
      else if (record.hidden) skipped.已隐藏++
      else {
        // Texts that resolve to the same item, by its key, are selected once.
        items.set(item.key, item)
        kinds.add(record.kind)
      }
    }
    const reasons = Object.entries(skipped).flatMap(([reason, count]) =>
      count > 0 ? `${count} 个${reason}` : [],
    )
    if (items.size === 0) return refused(`${['没有可选择的匹配对象', ...reasons].join('；')}。`)
    const [kind] = kinds
    selection.selectItems([...items.values()], kinds.size === 1 ? kind : 'mixed', { focus: true })
    return {
      ok: true,
      selectedCount: items.size,
      notice: reasons.length > 0 ? `已明确跳过：${reasons.join('，')}。` : '',
    }
  }

  /** All texts change, or none does. */
  function replaceTexts(changes: readonly TextChange[]): TextHostAnswer {
    if (changes.length === 0) return refused('没有需要应用的文字修改。')
    const owners = textOwners()
    const isCurrent = ({ id, beforeText }: TextChange) =>
      owners.has(id) && opened.findAnnotationText(owners.get(id)!) === beforeText
    // One outdated text stops the whole batch before anything is written.
    if (!changes.every(isCurrent)) return refused('文字内容已经变化，为避免误改，本次没有应用任何替换。')
    if (changes.some(({ afterText }) => !afterText || afterText.trim() !== afterText))
      return refused('当前版本不支持替换为空文字或保留首尾空格。')
    const { targets } = labelTargetsOf(changes.map(({ id }) => owners.get(id)!))
    // labelTargetsOf may return fewer targets than there are changes. Going on would replace only
    // some of them, so the batch is refused.
    if (targets.length < changes.length)
      return refused('匹配文字已锁定、删除或不可编辑，本次没有应用任何替换。')

    // New texts are looked up by id and not by position, so the targets need not come in the order
    // of the changes.
    const newTexts = new Map(changes.map(({ id, afterText }) => [id, afterText]))
    const before = targets.map(stateOf)
    const after = before.map((state) => ({ ...state, text: newTexts.get(state.owner.uuid)! }))
    if (!changeLabels(before, after)) return refused('替换过程中出现异常，已撤回本次修改：文字标签无法重建')
    return { ok: true, notice: `已更新 ${changes.length} 个文字对象，仅作用于当前查看。` }
  }

  function confirmTextReplacement(message: string): boolean {
    return window.confirm(`${message}\n\n修改只作用于当前查看与截图，不写回原始3DM。是否继续？`)
  }

  return {
    listTextRecords,
    locateTextRecord,
    selectTextRecords,
    replaceTexts,
    confirmTextReplacement,
  } satisfies Module
}
