import type { Object3D, Sprite } from 'three'
import type { ColorRecord } from '../../base/model/decoded_objects.ts'
import { isOwnedMaterial, markOwnedMaterial } from '../../base/model/material_slots.ts'
import { dataOf } from '../../base/model/object_data.ts'
import type { App } from '../app.ts'
import { isSameColor } from '../core/same_values.ts'

/** The picture of a text is made for its colour, so a text that changes its colour is drawn anew. */
export function createLabelColors({ opened, display }: App) {
  /** For an object whose own colour went from one to another. A text to which the user gave a colour keeps that. */
  function followColor(object: Object3D, from: ColorRecord | undefined, to: ColorRecord | undefined) {
    const painted = dataOf(object).tavikLabelRecipe?.drawColor
    if (painted && from && to && isSameColor(painted, from)) paintLabel(object as Sprite, to)
  }

  function paintLabel(label: Sprite, color: ColorRecord) {
    const data = dataOf(label)
    const { drawColor, rawText, options } = data.tavikLabelRecipe!
    if (isSameColor(drawColor, color)) return
    const text = (data.tavikScreenSpaceLabel ?? data.tavikWorldSpaceLabel)?.text ?? rawText
    const drawn = opened.createLabelSprite(text, color, options)
    const former = label.material
    label.material = markOwnedMaterial(drawn.material)
    data.tavikBaseMaterial = label.material
    data.tavikLabelRecipe = dataOf(drawn).tavikLabelRecipe
    display.refreshPlanarLabelProxy(label)
    // The first picture may be shared with labels of the file that show the same text.
    if (isOwnedMaterial(former)) former.map?.dispose()
    former.dispose()
  }

  return { followColor, paintLabel }
}

export type LabelColors = ReturnType<typeof createLabelColors>
