/*
 * Keeps the slider, number field, shown value and slider maximum of the text size in step, and
 * reads them back as checked levels. Changes of size end in one writer, which takes the maximum
 * from the display settings. Input that can't be used is reported, and its field gets the focus.
 */
import {
  clampSizeLevel,
  maximumSizeLevel,
  type TypedSizeLevel,
  validateSizeLevel,
} from '../base/markup/size_scale.ts'
import type { App, Module } from './app.ts'
import { clampArrowSizeLevel } from './core/arrow_heads.ts'

/** The sizes in the text dialog: a slider for the usual ones, a number field for all, and the slider's own maximum. */
export function createMarkupSizeControls({ ui, session, shell, display }: App) {
  const settings = () => session.shell.displaySettings

  // With writeNumber off the number field keeps what was typed, while the other controls follow
  // the clamped level.
  function setMarkupTextSize(given: number, { writeNumber = true } = {}) {
    const level = clampSizeLevel(given)
    const maximum = settings().outputMarkupSliderMaximum
    ui.markupTextSize.max = String(maximum)
    // A range input limits its value to its current max, so max is written first. With a maximum
    // of 20 and a level of 30 the slider stands at 20, but the number and the shown value say 30.
    ui.markupTextSize.value = String(Math.min(maximum, level))
    ui.markupTextSize.setAttribute('aria-valuetext', `${level}；滑块上限 ${maximum}`)
    ui.markupTextSliderMaximum.value = String(maximum)
    if (writeNumber) ui.markupTextSizeNumber.value = String(level)
    ui.markupTextSizeValue.textContent = String(level)
  }

  // Null means that the user has already been told and nothing was changed.
  function readMarkupTextSize({ announce = false } = {}): number | null {
    const typed = validateSizeLevel(ui.markupTextSizeNumber.value)
    if (!typed.ok) {
      shell.showToast(`字号请输入 1–${maximumSizeLevel} 的整数`)
      ui.markupTextSizeNumber.focus()
      return null
    }
    setMarkupTextSize(typed.value)
    if (announce && typed.reason) shell.showToast(correctionText(typed))
    return typed.value
  }

  function applyMarkupSliderMaximum({ announce = false } = {}) {
    const typed = validateSizeLevel(ui.markupTextSliderMaximum.value)
    if (!typed.ok) {
      shell.showToast(`滑块上限请输入 1–${maximumSizeLevel} 的整数`)
      ui.markupTextSliderMaximum.focus()
      return
    }
    // Must come before the size is written again, as that step reads the new maximum from the
    // settings.
    display.changeSettings({ outputMarkupSliderMaximum: typed.value })
    const size = validateSizeLevel(ui.markupTextSizeNumber.value)
    // If the number field holds something unusable, the size last shown is kept.
    setMarkupTextSize(size.ok ? size.value : Number(ui.markupTextSizeValue.textContent))
    const correction = typed.reason ? '（已自动校正为整数范围）' : ''
    if (announce) shell.showToast(`字号滑块范围已设为 1–${typed.value}${correction}`)
  }

  function readArrowSizeLevel(input: HTMLInputElement, output: HTMLElement): number {
    const level = clampArrowSizeLevel(Number(input.value))
    output.textContent = String(level)
    return level
  }

  return {
    setMarkupTextSize,
    readMarkupTextSize,
    applyMarkupSliderMaximum,
    readArrowSizeLevel,
  } satisfies Module
}

function correctionText({ reason, value }: TypedSizeLevel & { ok: true }): string {
  if (reason === 'below-minimum') return '字号最小为 1，已调整为 1'
  if (reason === 'above-maximum') return `字号最大为 ${maximumSizeLevel}，已调整到上限`
  return `字号只支持整数，已取整为 ${value}`
}
