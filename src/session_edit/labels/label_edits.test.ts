/*
 * Runs edits of texts and dots through the app and checks words, sizes, colours, messages and undo
 * afterwards. Sizes are read back from the recipe of the drawn label, which is also where the next
 * edit starts from. Several tests replace single methods of the app, to make an edit fail at a
 * chosen point or to watch what it calls.
 */
import { Box3, type Group, type Sprite, Vector3 } from 'three'
import { expect, test, vi } from 'vitest'
import { dot, openEditedModel, text } from '../../../tests/support/edited_model.ts'

function openDrawing(...labels: (Group | Sprite)[]) {
  const opened = openEditedModel(...labels)
  const { app } = opened
  // Ten millimetres to a model unit: a height of 3 is shown in the panel as 30, and 45 typed there
  // becomes 4.5.
  app.opened.millimetersPerModelUnit = () => 10
  const textOf = (label: Group | Sprite) => app.opened.findAnnotationText(label)
  const sizeOf = (label: Group | Sprite) => {
    const sprite = 'isSprite' in label ? label : label.children[0]!
    const { worldHeight, pixelHeight } = sprite.userData.tavikLabelRecipe.options
    // Texts have a height in model units, dots one in pixels; a recipe without the first is
    // measured by the second.
    return worldHeight ?? pixelHeight
  }
  return { ...opened, textOf, sizeOf }
}

test('text and height of a label change together, and come back together', () => {
  const title = text('4F-23', 3)
  const { app, select, toasts, textOf, sizeOf } = openDrawing(title)
  select(title)
  app.edit.refreshTextEditPanel()
  const { selectedTextContent: content, selectedTextSize: size } = app.ui
  expect([content.value, size.value]).toEqual(['4F-23', '30'])
  content.value = ' 5F-01 '
  size.value = '45'
  app.edit.commitTextEdit()
  expect(toasts().at(-1)).toBe('文字内容和高度已更新（仅当前查看）')
  // The spaces around the words are gone. The style's height grows by the same factor as the
  // label's: 4.5 / 3 = 1.5, and 3 × 1.5 = 4.5.
  expect([textOf(title), sizeOf(title), title.userData.annotation.style.textHeight]).toEqual([
    '5F-01',
    4.5,
    4.5,
  ])
  expect(app.session.opened.annotationLabelRecords).toMatchObject([{ lower: '5f-01' }])
  app.edit.runHistoryStep('undo')
  expect([textOf(title), sizeOf(title), title.userData.annotation.style.textHeight]).toEqual(['4F-23', 3, 3])
})

test('the view makes room for a text that grew', () => {
  const { app } = openDrawing(text('A', 3))
  const { logicalAnnotations } = app.session.opened
  // Taken as a number before the edit, to compare with what the record says afterwards.
  const { worldSpan } = logicalAnnotations[0]!
  const forgetBounds = vi.fn()
  app.display.invalidateVisibleBounds = forgetBounds
  const { id } = app.edit.listTextRecords()[0]!
  app.edit.replaceTexts([{ id, beforeText: 'A', afterText: 'GB-305' }])
  expect(logicalAnnotations[0]!.worldSpan).toBeGreaterThan(worldSpan)
  expect(forgetBounds).toHaveBeenCalled()
})

test('labels that a giant one left out of the view are back as soon as it is undone', () => {
  const [title, note] = [text('A', 3), text('B', 3)]
  const { app, select, sizeOf } = openDrawing(title, note)
  const { activeCamera: camera } = app.session.views
  camera.position.set(0, 0, 50)
  camera.lookAt(0, 0, 0)
  const outOfView = () => app.session.display.annotationsOutOfView.size
  // Stands in for the fitting of the depth range: 250 mm make the title 25 units high, so the near
  // plane moves to 100, beyond both labels, which are 50 away. After undo the height is 3 and the
  // plane is back at 1. The range has to be updated before the labels are looked at again, or they
  // would be judged by the old plane and stay out.
  app.navigation.updateCameraClipRange = () => {
    camera.near = sizeOf(title) > 20 ? 100 : 1
    camera.updateProjectionMatrix()
  }
  // Run at once instead of later, so that the count can be read right after the edit.
  app.display.scheduleAnnotationLodUpdate = () => app.display.runAnnotationScalePass()
  select(title, note)
  app.ui.batchAnnotationSize.value = '250'
  app.edit.commitBatchAnnotationStyle()
  expect(outOfView()).toBe(2)
  app.edit.runHistoryStep('undo')
  expect(outOfView()).toBe(0)
})

test('one number is the height of texts in millimetres and the size of dots in pixels', () => {
  const [title, note] = [text('A', 3), dot('B')]
  const { app, select, toasts, sizeOf } = openDrawing(title, note)
  select(title, note)
  // Fine as 200 mm, but too large for a dot in pixels, so the whole edit is refused and the text
  // keeps its height as well.
  app.ui.batchAnnotationSize.value = '200'
  const { drawColor } = note.userData.tavikLabelRecipe
  app.edit.commitBatchAnnotationStyle()
  expect([sizeOf(title), sizeOf(note), toasts().at(-1)]).toEqual([3, 16, '屏幕字号（px）请输入 12–96'])
  // Valid for both: 60 mm are 6 units for the text, and the dot gets 60 pixels. No colour was
  // picked, so the dot keeps its own.
  app.ui.batchAnnotationSize.value = '60'
  app.edit.commitBatchAnnotationStyle()
  expect([sizeOf(title), sizeOf(note)]).toEqual([6, 60])
  expect(note.userData.tavikLabelRecipe.drawColor).toEqual(drawColor)
  app.ui.batchAnnotationColor.value = '#ff0000'
  app.edit.noteBatchColorPicked()
  app.edit.commitBatchAnnotationStyle()
  expect(note.userData.tavikLabelRecipe.drawColor).toEqual({ r: 255, g: 0, b: 0, a: 255 })
})

test('when one label cannot be drawn, all keep their texts', () => {
  const labels = [text('A', 3), text('B', 3)]
  const { app, toasts, textOf } = openDrawing(...labels)
  const [first, second] = app.edit.listTextRecords()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const draw = app.opened.createLabelSprite
  // Fails for the second label, when the first already shows C. Going back draws A and B, which
  // this lets through, so the error is logged once.
  app.opened.createLabelSprite = (content, ...rest) => {
    if (content === 'D') throw new Error('no canvas')
    return draw(content, ...rest)
  }
  const changes = [
    { id: first!.id, beforeText: 'A', afterText: 'C' },
    { id: second!.id, beforeText: 'B', afterText: 'D' },
  ]
  expect(app.edit.replaceTexts(changes).ok).toBe(false)
  expect(labels.map(textOf)).toEqual(['A', 'B'])
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  // A failed edit shows no toast from editLabels; the caller learns of it from `ok`.
  expect(toasts()).toEqual([])
})

test('labels that were drawn already look as before when the rest of the edit fails', () => {
  const labels = [text('A', 3), text('B', 3)]
  const { app, select, sizeOf } = openDrawing(...labels)
  select(...labels)
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // This is called after both labels were drawn at 20 units, so they have to be drawn again at 3.
  // It throws just once, because taking the edit back goes through the same call.
  vi.spyOn(app.selection, 'refreshSelectedNames').mockImplementationOnce(() => {
    throw new Error('no memory')
  })
  app.ui.batchAnnotationSize.value = '200'
  app.edit.commitBatchAnnotationStyle()
  expect(labels.map(sizeOf)).toEqual([3, 3])
  // An edit that failed must not leave an entry to undo.
  expect(app.session.edit.sessionHistory.snapshot().canUndo).toBe(false)
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})

test('find and replace changes nothing that changed meanwhile or is locked', () => {
  const [title, note] = [text('A', 3), dot('B')]
  const { app, textOf } = openDrawing(title, note)
  const records = app.edit.listTextRecords()
  expect(records.map(({ text: found, kind, editable }) => [found, kind, editable])).toEqual([
    ['A', 'text', true],
    ['B', 'textdot', true],
  ])
  const [a, b] = records.map(({ id }) => id) as [string, string]
  const replace = (id: string, beforeText: string, afterText: string) =>
    app.edit.replaceTexts([{ id, beforeText, afterText }]).notice
  // The title still reads A, so a replacement prepared for other words is refused. The next one
  // fails for the space at its end, and the dot for its lock.
  expect(replace(a, 'old', 'C')).toContain('文字内容已经变化')
  expect(replace(a, 'A', 'C ')).toContain('不支持')
  app.session.opened.objectLockOverrides.set(note, true)
  expect(replace(b, 'B', 'C')).toContain('已锁定')
  expect(replace(a, 'A', 'C')).toBe('已更新 1 个文字对象，仅作用于当前查看。')
  expect([textOf(title), textOf(note)]).toEqual(['C', 'B'])
  // The dot is still locked, and an id that belongs to no label counts as changed. The title is
  // found by its id although its words are new.
  expect(app.edit.selectTextRecords([a, b, 'gone']).notice).toBe('已明确跳过：1 个已锁定，1 个已变化。')
})

// The expected width is the label's length plus 24 on either side: 2 + 48 = 50 for the short ones,
// 24 + 48 = 72 for the long one.
test.each([
  ['a short text', text('12', 1), 2 + 2 * 24],
  ['a long text', text('a sentence of 24 letters', 1), 24 + 2 * 24],
  ['a dot', dot('12'), 2 + 2 * 24],
])('%s that is found is shown with what stands around it', (_, label, width) => {
  const { app } = openDrawing(label)
  const length = app.opened.findAnnotationText(label).length
  // One unit for each character, so the width to expect does not depend on how a font is measured.
  app.selection.selectionBoundsWithLabels = () => new Box3(new Vector3(), new Vector3(length, 1, 0))
  const zoomToBox = vi.fn<(box: Box3) => void>()
  Object.assign(app.selection, { zoomToBox, showSelection() {} })
  app.edit.locateTextRecord(label.uuid)
  expect(zoomToBox.mock.lastCall![0].getSize(new Vector3()).x).toBe(width)
})
