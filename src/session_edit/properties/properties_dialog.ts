/*
 * Fills the properties dialog from the selection and turns what was entered into one edit. On
 * opening it remembers the custom attributes, the visibility and the own colour as shown, and
 * submitting compares the fields with these to tell what the user touched. The fields pass through
 * readPropertiesForm, which gives either the key of a problem or a form for applyProperties. The
 * roots are not kept from the opening: submitting asks for the selection again, as it may have
 * changed meanwhile.
 */
import type { Object3D } from 'three'
import { dataOf } from '../../base/model/object_data.ts'
import { colorRecordToHex, isSixDigitColor } from '../../base/view/colors.ts'
import { newColorNote } from '../../base/view/display_modes.ts'
import { openWithText } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import {
  formatUserStringLines,
  mostUserStrings,
  readPropertiesForm,
  type UserStringProblem,
} from '../core/properties_form.ts'
import type { SessionEditServices } from '../services.ts'
import type { PropertiesEdit } from './properties_edit.ts'

const problems: Readonly<Record<UserStringProblem, string>> = {
  format: '自定义属性请按“名称=内容”每行填写一项。',
  duplicate: '自定义属性名称不能重复。',
  limit: `自定义属性最多 ${mostUserStrings} 项。`,
}

/** The dialog for the properties of the selection. */
export function createPropertiesDialog(
  { ui, session, shell, opened, selection }: App,
  { targetsOf, applyProperties }: PropertiesEdit,
) {
  /** As the dialog opened. */
  let shownUserStrings = ''
  // Null until the dialog has been opened once. No boolean equals null, so a submit before that
  // sends the switch as it stands.
  let shownVisible: boolean | null = null
  let shownOwnColor = ''

  function openObjectPropertiesDialog() {
    const roots = selection.transformableRoots()
    const [root] = roots
    if (!root) {
      shell.showToast('请先选择物件')
      return
    }
    shell.closeFloatingMenus()
    const several = roots.length > 1
    ui.objectPropertiesTitle.textContent = several
      ? `${roots.length} 个物件的属性`
      : opened.objectDisplayName(root)
    ui.objectPropertiesReadout.textContent = (several ? severalLines(roots) : singleLines(root)).join('\n')
    fillNameAndTexts(root, several)
    fillLayers(roots)
    fillColor(root, targetsOf(roots))
    // Has to follow fillColor, because it reads the two fields that were just set there.
    shownOwnColor = chosenOwnColor()
    fillSwitches(targetsOf(roots))
    ui.objectPropertiesError.textContent = ''
    shell.setDialogOpen(ui.objectPropertiesDialog, true)
    // The name field is disabled for several objects and could not take the focus, so the layer
    // list gets it.
    requestAnimationFrame(() => (several ? ui.objectPropertiesLayer : ui.objectPropertiesName).focus())
  }

  const severalLines = (roots: readonly Object3D[]) => [
    `选择：${roots.length} 个物件`,
    `类型：${selection.selectedKinds() || '混合或组合选择'}`,
    `当前图层：${[...new Set(roots.map(opened.objectLayerPath))].join('、')}`,
  ]

  const singleLines = (root: Object3D) => [
    `类型：${opened.objectTypeLabel(root)}`,
    `显示几何：${opened.describeRenderKind(root)}`,
    `图层：${opened.objectLayerPath(root)}`,
  ]

  function fillNameAndTexts(root: Object3D, several: boolean) {
    const { attributes, userStrings } = dataOf(root)
    const { objectPropertiesName: name, objectPropertiesUserStrings: texts } = ui
    name.disabled = several
    name.placeholder = several ? '多选时不批量改名' : '未命名物件'
    // An empty name in the attributes falls through to the name of the object. With several
    // objects the field stays empty, which stands for no new name.
    openWithText(name, several ? '' : attributes?.name || root.name)
    texts.disabled = several
    openWithText(texts, several ? '' : formatUserStringLines(attributes?.userStrings ?? userStrings))
    // Read back from the field instead of keeping the formatted text: a text area may normalise
    // line breaks, and the comparison on submit is with the field.
    shownUserStrings = texts.value
  }

  function fillLayers(roots: readonly Object3D[]) {
    // Deleted layers stay in the list, disabled, so that each option keeps the index of its layer
    // as value and an object on such a layer still shows where it is.
    const options = opened.modelLayers().map((_, index) => {
      const option = new Option(opened.layerDisplayName(index), String(index))
      option.disabled = session.opened.deletedLayerIndices.has(index)
      return option
    })
    offer(ui.objectPropertiesLayer, options, roots.map(opened.layerIndexOf).map(String))
  }

  function fillColor(root: Object3D, targets: readonly Object3D[]) {
    const own = targets.map((target) => dataOf(target).tavikObjectColorOverride)
    const options = [new Option('跟随图层', 'layer'), new Option('物件自定义', 'object')]
    // Compares the colours, not just whether there is one. With #ff0000 and #00ff00 both objects
    // have their own, yet sources must hold two entries so that offer adds the choice to leave
    // each as it is.
    const isOneColor = new Set(own).size === 1
    const sources = isOneColor ? [own[0] ? 'object' : 'layer'] : ['layer', 'object']
    offer(ui.objectPropertiesColorSource, options, sources)
    const layerColor = opened.modelLayers()[opened.layerIndexOf(root)]?.color
    const fileColor = dataOf(root).attributes?.drawColor ?? layerColor
    // Takes the first valid own colour among the targets, then the colour in the root's
    // attributes, then that of its layer, then white. A colour input accepts only the six-digit
    // form.
    ui.objectPropertiesColor.value = own.find(isSixDigitColor) ?? colorRecordToHex(fileColor, '#ffffff')!
  }

  /** Empty while the objects follow their layers, or keep theirs. */
  const chosenOwnColor = () =>
    ui.objectPropertiesColorSource.value === 'object' ? ui.objectPropertiesColor.value : ''

  /** Shows what all objects have. Where they differ, another choice leaves each as it is, until the user makes one for all. */
  function offer(
    field: HTMLSelectElement,
    options: readonly HTMLOptionElement[],
    present: readonly string[],
  ) {
    const isSame = new Set(present).size === 1
    // The options must be in place before the value is set, since a select ignores a value that
    // none of its options has.
    field.replaceChildren(...(isSame ? [] : [new Option('各自不变', '')]), ...options)
    field.value = isSame ? present[0]! : ''
  }

  function fillSwitches(targets: readonly Object3D[]) {
    // One hidden target is enough to switch this off, while the lock below is ticked only when all
    // targets are locked.
    shownVisible = !targets.some((target) => session.opened.hiddenObjects.has(target))
    ui.objectPropertiesVisible.checked = shownVisible
    ui.objectPropertiesLocked.checked = targets.every(opened.isEffectivelyLocked)
  }

  const closeObjectPropertiesDialog: SessionEditServices['closeObjectPropertiesDialog'] = ({
    restoreFocus = false,
  } = {}) => {
    shell.setDialogOpen(ui.objectPropertiesDialog, false, restoreFocus ? ui.objectPropertiesTool : null)
  }

  function submitObjectProperties(event: Event) {
    event.preventDefault()
    const roots = selection.transformableRoots()
    if (roots.length === 0) {
      closeObjectPropertiesDialog()
      shell.showToast('选择已变化，请重新选择物件')
      return
    }
    const problem = applyForm(roots)
    ui.objectPropertiesError.textContent = problem ?? ''
    // Only a text stops here and keeps the dialog open. Null and '' both pass, and are told apart
    // after closing: null means nothing changed, '' means the edit was made.
    if (problem) return
    closeObjectPropertiesDialog()
    if (problem === null) {
      shell.showToast('物件属性没有改动')
      return
    }
    shell.vibrate(18)
    const ownColor = chosenOwnColor()
    // A colour that was there already when the dialog opened needs no hint about where to see it.
    // Only a new one asks the display mode for a note, and that toast stays longer.
    const isNew = ownColor !== '' && ownColor !== shownOwnColor
    const note = isNew ? newColorNote(session.shell.displaySettings.displayMode) : ''
    shell.showToast(`物件属性已更新，可撤销；${note || '原始3DM未修改'}`, note ? 4800 : undefined)
  }

  /** Why the form could not be applied; empty when it was, null when it changes nothing. */
  function applyForm(roots: readonly Object3D[]): string | null {
    const userStrings = ui.objectPropertiesUserStrings.value
    const visible = ui.objectPropertiesVisible.checked
    // Null stands for untouched. If one of three objects is hidden, the switch opens as false;
    // left alone it is sent as null, so the other two are not hidden with it. Custom attributes
    // that were left alone are likewise not parsed again.
    const form = readPropertiesForm({
      name: ui.objectPropertiesName.value,
      layerIndex: ui.objectPropertiesLayer.value,
      colorSource: ui.objectPropertiesColorSource.value,
      color: ui.objectPropertiesColor.value,
      visible: visible === shownVisible ? null : visible,
      locked: ui.objectPropertiesLocked.checked,
      userStrings: userStrings === shownUserStrings ? null : userStrings,
    })
    return typeof form === 'string' ? problems[form] : applyProperties(roots, form)
  }

  return { openObjectPropertiesDialog, closeObjectPropertiesDialog, submitObjectProperties } satisfies Module
}
