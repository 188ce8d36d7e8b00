/*
 * Drives the selection commands against a recording app, with a plain array standing for what is
 * selected. `select` changes only that array, so a test calls `finishPendingCommand` itself where
 * a pick should be noticed. Toasts and guide labels are filtered out of the recorded calls, in the
 * order in which they were shown.
 */
import { Object3D } from 'three'
import { expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { ShellServices } from '../shell/services.ts'
import { createSelectionCommands } from './waiting_command.ts'

function createCommands() {
  const { app, calls } = createRecordingApp()
  const ui = createFakeUi()
  app.session.opened.currentModel = new Object3D()
  let selected: Object3D[] = []
  app.selection.transformableRoots = () => selected
  app.selection.describeLocked = () => ''
  const commands = createSelectionCommands({ ...app, ui })
  // Starting a waiting command switches the tool mode, and this replacement answers with the
  // prompt. That is why each start of a waiting command already adds one guide label.
  app.shell.setToolMode = () => commands.showCommandPrompt()
  const toasts = () => calls.filter(([name]) => name === 'shell.showToast').map(([, text]) => text)
  const guides = () =>
    calls
      .filter(([name]) => name === 'shell.showToolGuide')
      .map((call) => (call[3] as NonNullable<Parameters<ShellServices['showToolGuide']>[2]>).stepLabel)
  const select = (count: number) => {
    selected = Array.from({ length: count }, () => new Object3D())
  }
  return { ...commands, app, session: app.session, ui, calls, toasts, guides, select }
}

test('with a fitting selection the command runs at once', () => {
  const { startSelectionCommand, select, session, calls } = createCommands()
  select(1)
  let runs = 0
  expect(startSelectionCommand('移动', () => runs++)).toBe(true)
  // No recorded calls at all: nothing waited, so the silent cancel had nothing to hide or
  // announce.
  expect([runs, session.selection.pendingCommand, calls]).toEqual([1, null, []])
})

test('a command that runs at once ends the one that waited', () => {
  const { startSelectionCommand, select, session } = createCommands()
  select(1)
  // One object of two is too few but not wrong, so this command waits. The next one needs one,
  // fits, and ends the wait before it runs.
  startSelectionCommand('临时群组', () => expect.fail(), { needs: 2 })
  startSelectionCommand('删除选物', () => {})
  expect(session.selection.pendingCommand).toBeNull()
})

test('without a model nothing starts', () => {
  const { startSelectionCommand, session, toasts } = createCommands()
  session.opened.currentModel = null
  expect(startSelectionCommand('移动', () => expect.fail())).toBe(false)
  expect(toasts()).toEqual(['请先打开3DM模型'])
})

test('a command for one object runs with the first pick', () => {
  const { startSelectionCommand, finishPendingCommand, select, session, toasts, guides } = createCommands()
  let runs = 0
  startSelectionCommand('移动', () => runs++)
  expect(toasts()).toEqual(['“移动”已启动：现在请选择物件'])
  expect(guides()).toEqual(['0/1'])
  select(1)
  expect(finishPendingCommand()).toBe(true)
  expect([runs, session.selection.pendingCommand]).toEqual([1, null])
  // The command was dropped as it ran, so a second finish finds nothing waiting.
  expect(finishPendingCommand()).toBe(false)
})

test('a command for several objects waits for the finish button, which waits for the selection', () => {
  const { startSelectionCommand, finishPendingCommand, select, ui, toasts, guides } = createCommands()
  let runs = 0
  select(1)
  startSelectionCommand('临时群组', () => runs++, { needs: 2, notReadyMessage: '至少 2 个' })
  expect(ui.finishDrawingTool.disabled).toBe(true)
  // Force stands for the finish button. With one object of two it cannot run the command, but it
  // brings up the reason.
  finishPendingCommand({ force: true })
  expect(toasts().at(-1)).toBe('至少 2 个')
  select(2)
  // Without force a ready command for several only refreshes its guide and enables the button;
  // `runs` stays 0.
  finishPendingCommand()
  expect([runs, ui.finishDrawingTool.disabled]).toEqual([0, false])
  finishPendingCommand({ force: true })
  expect(runs).toBe(1)
  // Three labels for four calls, the start included: the last finish runs the command and shows no
  // prompt.
  expect(guides()).toEqual(['1/2+', '1/2+', '2/2+'])
})

test('where one object is enough for a command that takes several, the guide says so', () => {
  const { startSelectionCommand, finishPendingCommand, select, app, guides } = createCommands()
  const needs = () => app.selection.transformableRoots().length > 0
  startSelectionCommand('组合', () => expect.fail(), { needs, takesSeveral: true })
  select(1)
  finishPendingCommand()
  // `takesSeveral` sets the minimum to 2, hence 0/2+. Once one object satisfies `needs`, the guide
  // lowers the figure to min(1, 2) = 1.
  expect(guides()).toEqual(['0/2+', '1/1+'])
})

test('a selection of the wrong kind is dropped before the command waits, and refused with the reason while it does', () => {
  const { startSelectionCommand, finishPendingCommand, select, calls, toasts } = createCommands()
  select(2)
  startSelectionCommand('修剪', () => expect.fail(), { needs: () => false, notReadyMessage: '请选择曲线' })
  expect(calls[0]).toEqual(['selection.clearSelection'])
  expect(toasts()).toEqual(['“修剪”已启动：请选择曲线'])
  // The recorded `clearSelection` does not touch the array, so it is emptied by hand. With nothing
  // selected the finish stays silent; with one object the count is enough, so the kind must be
  // wrong.
  select(0)
  finishPendingCommand()
  expect(toasts()).toHaveLength(1)
  select(1)
  finishPendingCommand()
  expect(toasts().at(-1)).toBe('请选择曲线')
})

test('a locked selection is dropped before the command waits, with the reason', () => {
  const { startSelectionCommand, calls, toasts, app } = createCommands()
  // Nothing is selected in the array here, so the lock text alone makes the selection unfit.
  app.selection.describeLocked = () => '“GB-1”已锁定'
  startSelectionCommand('移动', () => expect.fail())
  expect(calls[0]).toEqual(['selection.clearSelection'])
  expect(toasts()).toEqual(['“移动”已启动：请选择未锁定的物件（“GB-1”已锁定）'])
})

test('a new command takes the place of a waiting one without a word about it', () => {
  const { startSelectionCommand, cancelPendingCommand, toasts, session } = createCommands()
  startSelectionCommand('移动', () => expect.fail())
  startSelectionCommand('复制', () => expect.fail())
  expect(session.selection.pendingCommand?.label).toBe('复制')
  cancelPendingCommand()
  // Only the explicit cancel is announced; the replacement of the first command leaves no toast
  // between the two starts.
  expect(toasts()).toEqual(['“移动”已启动：现在请选择物件', '“复制”已启动：现在请选择物件', '已取消“复制”'])
  expect(cancelPendingCommand()).toBe(false)
})
