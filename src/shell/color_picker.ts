/*
 * One draft colour in the shell state feeds the whole dialog: sliders, swatches, hex text and the
 * drag area each build a new PickerColor, which is stored and then drawn back into every control.
 * The page's field stays untouched until the draft is confirmed. Colour fields are caught at the
 * document, which opens the dialog for the field that was hit. Closing forgets that field and any
 * drag in progress, so the next opening starts afresh.
 */
import { toHexColor } from '../base/view/colors.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import {
  type PickerColor,
  pickerColorFromHex,
  pickerColorFromHsv,
  pickerColorFromRgb,
  typedColor,
} from './core/picker_color.ts'
import { wireDialogKeys } from './dialogs.ts'
import { keepClicksAfterFlicks } from './touch/flicks.ts'
import { onBackdropTap } from './wiring/listeners.ts'

/**
 * One dialog for every colour field of the page, in place of the system's own. It writes a confirmed colour into the field
 * as if the user had typed it, so that the field's own listeners apply it.
 */
export function createColorPicker({ ui, session, shell }: App) {
  const state = session.shell

  // The original colour is kept beside the draft for the comparison swatch. Focus is asked for a
  // frame after the dialog is shown, as a hidden element cannot take it.
  function openColorPicker(field: HTMLInputElement) {
    state.colorPickerTarget = field
    state.colorPickerReturnFocus = field
    state.colorPickerOriginal = toHexColor(field.value)
    state.colorPickerColor = pickerColorFromHex(state.colorPickerOriginal)
    ui.colorPickerTargetLabel.textContent = `${describeColorTarget(field)} · HSV / RGB / Hex 精确调色`
    shell.closeFloatingMenus()
    renderColorPicker()
    setShown(ui.colorPickerDialog, true)
    requestAnimationFrame(() => ui.colorSvArea.focus())
  }

  // The field to return to is read before the state is cleared. It gets the focus only while it is
  // still in the document.
  function closeColorPicker({ restoreFocus = true } = {}) {
    const returnFocus = state.colorPickerReturnFocus
    setShown(ui.colorPickerDialog, false)
    state.colorPickerDragPointer = null
    state.colorPickerTarget = null
    state.colorPickerReturnFocus = null
    if (restoreFocus && returnFocus?.isConnected) returnFocus.focus()
  }

  function applyPickedColor() {
    // The hex text is read once more, so a typed colour counts even if its change event has not
    // come. Text that is no colour keeps the dialog open.
    if (!readHexField()) return
    const field = state.colorPickerTarget
    // The page may have dropped the field while the dialog was open; then nothing is written and
    // there is nothing to focus.
    if (!field?.isConnected) {
      closeColorPicker({ restoreFocus: false })
      return
    }
    field.value = state.colorPickerColor.hex
    // Setting a value from code fires no events, so both are sent by hand. They bubble to reach
    // listeners on ancestors too.
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
    closeColorPicker()
  }

  function setPickerColor(color: PickerColor) {
    state.colorPickerColor = color
    renderColorPicker()
  }

  function setPickerHsv(parts: { [part in 'h' | 's' | 'v']?: number | string }) {
    // Parts that are not given keep their present value: a new hue carries saturation, value and
    // alpha over.
    setPickerColor(pickerColorFromHsv({ ...state.colorPickerColor, ...parts }))
  }

  function setPickerRgb(parts: { [part in 'r' | 'g' | 'b']?: number | string }) {
    setPickerColor(pickerColorFromRgb({ ...state.colorPickerColor, ...parts }))
  }

  /** False for what is no colour: it stays there to be mended. */
  function readHexField(): boolean {
    const { hex, a } = state.colorPickerColor
    // Unchanged text is not parsed again, because the hex of a grey holds no hue and reading it
    // back could lose the one in the draft.
    if (ui.colorHexInput.value === hex) return true
    const typed = typedColor(ui.colorHexInput.value)
    // Hex text has no alpha here, so that of the draft is passed on.
    if (typed) setPickerColor(pickerColorFromHex(typed, a))
    else shell.showToast('请输入 6 位 Hex 颜色，例如 #FF7A1A')
    return typed !== null
  }

  /** Saturation grows to the right, value to the top. */
  function dragPickerSaturationValue({ clientX, clientY }: PointerEvent) {
    const area = ui.colorSvArea.getBoundingClientRect()
    // An area without a size would make the shares below divide by zero.
    if (area.width === 0 || area.height === 0) return
    // Held between 0 and 1, as a captured pointer may leave the area. With a width of 200, an
    // offset of 250 gives 1.25, held to 1, so saturation is 100. With a height of 100, an offset
    // of 25 gives a value of 75.
    const share = (offset: number, length: number) => Math.min(1, Math.max(0, offset / length))
    setPickerHsv({
      s: share(clientX - area.left, area.width) * 100,
      v: (1 - share(clientY - area.top, area.height)) * 100,
    })
  }

  function renderColorPicker() {
    const { h, s, v, r, g, b, a, hex } = state.colorPickerColor
    const fields = [
      [ui.colorHue, h],
      [ui.colorSaturation, s],
      [ui.colorValue, v],
      [ui.colorRed, r],
      [ui.colorGreen, g],
      [ui.colorBlue, b],
      [ui.colorAlpha, a],
    ] as const
    // Only the shown number is rounded: a saturation of 33.6 reads 34 while the draft keeps its
    // fraction.
    for (const [field, part] of fields) field.value = String(Math.round(part))
    ui.colorHueValue.textContent = `${Math.round(h)}°`
    ui.colorHexInput.value = hex
    ui.colorHexPreview.textContent = hex.toUpperCase()

    ui.colorSvArea.style.setProperty('--color-picker-hue', `hsl(${h} 100% 50%)`)
    ui.colorSvArea.setAttribute('aria-valuetext', `饱和度 ${Math.round(s)}%，明度 ${Math.round(v)}%`)
    ui.colorSvCursor.style.left = `${s}%`
    // The reverse of the drag: a value of 75 puts the cursor 25% below the top.
    ui.colorSvCursor.style.top = `${100 - v}%`
    ui.colorOriginalPreview.style.background = state.colorPickerOriginal
    ui.colorCurrentPreview.style.background = hex
    for (const button of ui.colorPalette.querySelectorAll<HTMLElement>('[data-color]')) {
      const color = toHexColor(button.dataset.color)
      button.style.setProperty('--palette-color', color)
      // A swatch is marked only on an exact match of the hex text, not for a near colour.
      button.classList.toggle('active', color === hex)
    }
  }

  function wireColorPicker() {
    wireColorFields()
    wireColorArea()
    // Alpha is shown but cannot be changed here, so its slider gets no listener.
    ui.colorAlpha.disabled = true
    ui.colorAlpha.title = '当前颜色项的透明度由对应的独立透明度参数控制'

    ui.colorHue.addEventListener('input', () => setPickerHsv({ h: ui.colorHue.value }))
    // Both sliders are read whichever one moved, so the other is taken as it is shown, in whole
    // numbers.
    for (const field of [ui.colorSaturation, ui.colorValue])
      field.addEventListener('input', () =>
        setPickerHsv({ s: ui.colorSaturation.value, v: ui.colorValue.value }),
      )
    for (const field of [ui.colorRed, ui.colorGreen, ui.colorBlue])
      field.addEventListener('input', () =>
        setPickerRgb({ r: ui.colorRed.value, g: ui.colorGreen.value, b: ui.colorBlue.value }),
      )
    // Waits for change rather than input, so half-typed text raises no message.
    ui.colorHexInput.addEventListener('change', readHexField)
    ui.colorPalette.addEventListener('click', (event) => {
      const button = (event.target as Element).closest<HTMLElement>('[data-color]')
      if (button) setPickerColor(pickerColorFromHex(button.dataset.color, state.colorPickerColor.a))
    })

    ui.closeColorPicker.addEventListener('click', () => closeColorPicker())
    ui.cancelColorPicker.addEventListener('click', () => closeColorPicker())
    ui.confirmColorPicker.addEventListener('click', applyPickedColor)
    onBackdropTap(ui.colorPickerDialog, closeColorPicker)
    wireDialogKeys(ui.colorPickerDialog, closeColorPicker)
  }

  /** Before the field's own handlers, so that the system's colour chooser never opens. */
  function wireColorFields() {
    const open = (event: Event) => {
      const field = (event.target as Element | null)?.closest<HTMLInputElement>('input[type="color"]')
      if (!field || field.disabled) return
      event.preventDefault()
      event.stopPropagation()
      openColorPicker(field)
    }
    document.addEventListener('click', open, true)
    document.addEventListener(
      'keydown',
      (event) => {
        // These keys would open the system's chooser from the keyboard; others, such as Tab, pass
        // untouched.
        if (event.key === 'Enter' || event.key === ' ') open(event)
      },
      true,
    )
  }

  function wireColorArea() {
    const area = ui.colorSvArea
    keepClicksAfterFlicks(area)
    area.addEventListener('pointerdown', (event) => {
      state.colorPickerDragPointer = event.pointerId
      // Capture keeps the moves coming when the pointer slides off the area.
      area.setPointerCapture(event.pointerId)
      dragPickerSaturationValue(event)
      event.preventDefault()
    })
    area.addEventListener('pointermove', (event) => {
      // A later press takes the drag over, and moves of the earlier pointer are then ignored.
      if (event.pointerId !== state.colorPickerDragPointer) return
      dragPickerSaturationValue(event)
      event.preventDefault()
    })
    const end = ({ pointerId }: PointerEvent) => {
      // Closing the dialog in the middle of a drag clears the id, so the release that follows does
      // nothing here.
      if (pointerId !== state.colorPickerDragPointer) return
      state.colorPickerDragPointer = null
      if (area.hasPointerCapture(pointerId)) area.releasePointerCapture(pointerId)
    }
    area.addEventListener('pointerup', end)
    area.addEventListener('pointercancel', end)
  }

  return { closeColorPicker, wireColorPicker } satisfies Module
}

/** The name by which the user knows the colour. */
function describeColorTarget(field: HTMLInputElement): string {
  // Only direct children of the label count as its caption. Empty texts are passed over, down to
  // the general name at the end.
  const caption = field.closest('label')?.querySelector(':scope > span, :scope > b')
  return field.ariaLabel || field.title || caption?.textContent?.trim() || '当前项目颜色'
}
