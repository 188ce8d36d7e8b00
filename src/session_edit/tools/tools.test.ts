import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { joinedCurve, openEditedModel } from '../../../tests/support/edited_model.ts'
import { isTextMarkupType } from '../../base/markup/markup_record.ts'
import { createMeasurementKinds } from '../../measure/kinds/index.ts'
import { segmentLengthTexts } from '../../measure/segment_length.ts'

const parts = new URL('../../page/parts/', import.meta.url)
const markup = readdirSync(parts).map((name) => readFileSync(new URL(name, parts), 'utf8'))
const namesIn = (attribute: string) =>
  markup.flatMap((part) =>
    [...part.matchAll(new RegExp(`${attribute}="([^"]+)"`, 'g'))].map((found) => found[1]!),
  )

test('every button that names a drawing tool starts that tool', () => {
  const { app } = openEditedModel(joinedCurve(1))
  const measuring = { ...createMeasurementKinds(app, {} as never), ...segmentLengthTexts }
  const drawing = namesIn('data-drawing-tool').filter(
    (name) => !isTextMarkupType(name) && !(name in measuring),
  )
  const started = drawing.map((name) => {
    app.edit.startDrawingTool(name)
    return app.session.shell.runningTool?.mode
  })
  expect(started).toEqual(drawing)
})

test('every button that a running tool marks has the name of one', () => {
  const curve = joinedCurve(1)
  const { app, select } = openEditedModel(curve)
  select(curve)
  const { edit } = app
  const starts = [
    () => edit.startPointToPointTransform('move'),
    () => edit.startPointToPointTransform('copy'),
    () => edit.startRotateOrient('rotate3d'),
    () => edit.startRotateOrient('orient3pt'),
    () => edit.startTrimSplit('trim'),
    () => edit.startTrimSplit('split'),
  ]
  const modes = starts.map((start) => {
    start()
    return app.session.shell.runningTool?.mode
  })
  expect(modes).toEqual(expect.arrayContaining(namesIn('data-tool')))
})
