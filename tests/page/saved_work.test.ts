/*
 * Checks that a user's work on a model outlives a change of file, and that it is not lost without
 * a question. Issues and view snapshots are saved, another file is opened, and the lists are read
 * again; a half-written note and unsaved named views are guarded by a question or by the browser's
 * leave dialog. The steps of a test build on one another, so their order matters.
 */
import { expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { facadeFile } from '../support/fixtures.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

test('issues and views come back with a copy of the file, and are offered to its next version', async () => {
  const viewer = await phone.openViewer()
  const { page } = viewer
  const { bytes } = await facadeFile({ panels: 12, layers: 3 })
  // Opened later under the first name but with other content, 400 panels in place of 12, which
  // makes it another version and not a copy.
  const { bytes: nextBytes } = await facadeFile({ panels: 400, layers: 10 })
  const issues = page.locator('.issue-item')

  await viewer.openModel({ name: 'joints.3dm', bytes })
  await page.tap('#fieldButton')
  await page.fill('#issueNote', '2号折边方向需确认')
  // A double click must not save the issue twice, as the count of 1 below shows.
  await page.locator('#saveIssue').dblclick()
  await viewer.toastText('现场问题已保存在本机')
  expect(await issues.count()).toBe(1)
  await page.tap('#closeField')
  await page.tap('#viewButton')
  await page.tap('#saveViewSessionButton')
  await viewer.toastText('已保存“查看快照')

  // The same bytes under another name count as the same model, so the issue and the snapshot are
  // there without being taken over.
  await viewer.openModel({ name: 'joints(1).3dm', bytes })
  expect(await issues.allTextContents()).toEqual([expect.stringContaining('2号折边方向需确认')])
  expect(await page.isEnabled('#restoreViewSessionButton')).toBe(true)

  await viewer.chooseFile({ name: 'joints.3dm', bytes: nextBytes })
  expect(await viewer.toastText(`已打开：0 个曲面对象，${400 + company} 个`)).toContain(
    '另一版本有 1 条现场问题',
  )
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })
  await page.tap('#fieldButton')
  await issues.getByText('带入', { exact: true }).tap()
  await viewer.toastText('已带入 1 条现场问题')
  await issues.getByText('查看').tap()
  await viewer.toastText('已恢复该现场问题')
  expect(await page.inputValue('#issueNote')).toBe('2号折边方向需确认')

  const snapshots = page.locator('#viewSessionHistoryList')
  await page.tap('#viewButton')
  await page.tap('#restoreViewSessionButton')
  await snapshots.getByText('带入', { exact: true }).tap()
  await viewer.toastText('已带入 1 个查看快照')
  await snapshots.getByText('恢复').tap()
  await viewer.toastText('已恢复“查看快照')
  expect(viewer.problems).toEqual([])
})

test('a tap on its way to the toolbar does not open the file that another app hands over just then', async () => {
  const { bytes: body } = await facadeFile({ panels: 12, layers: 3 })
  phone.site.hostFiles.set('first', { body })
  const viewer = await phone.openViewer({
    // The file that the app was started with comes as early as the page hears it.
    prepare: (page) =>
      page.addInitScript(() => {
        const detail = { url: './host/first', name: '一.3dm' }
        document.addEventListener('DOMContentLoaded', () =>
          window.dispatchEvent(new CustomEvent('tavik-open-3dm', { detail })),
        )
      }),
  })
  const { page } = viewer
  await viewer.toastText('已打开')
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })
  await page.tap('#fieldButton')
  await page.fill('#issueNote', '只写了一半')
  // The event and the click share one call inside the page, so the wait between them is about 77
  // ms, without the round trips of separate calls. A click this soon must leave the question
  // standing, with its button still in the document.
  const isAnswered = await page.evaluate(async () => {
    const detail = { url: './host/next', name: '二.3dm' }
    window.dispatchEvent(new CustomEvent('tavik-open-3dm', { detail }))
    const button = document.querySelector<HTMLElement>('[data-answer="yes"]')!
    await new Promise((resolve) => setTimeout(resolve, 77))
    button.click()
    return !button.isConnected
  })
  expect(isAnswered).toBe(false)
  // The focus rests on cancel, so Enter keeps the open model and the half-written note.
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('取消')
  await page.keyboard.press('Enter')
  await viewer.toastText('已保留当前模型')
  expect(await page.inputValue('#issueNote')).toBe('只写了一半')

  const questions: string[] = []
  page.on('dialog', (dialog) => {
    questions.push(dialog.type())
    // With a listener attached the dialog has to be answered here, or the reload would hang.
    void dialog.accept()
  })
  await page.reload()
  await page.reload()
  // Two reloads, one question: the first throws the half-written note away, and the second finds
  // nothing left to lose.
  expect(questions).toEqual(['beforeunload'])
})

test('a named view that no snapshot holds is lost only when the user says so, and no other one takes its place', async () => {
  const { path, bytes } = await facadeFile({ panels: 12, layers: 3 })
  const viewer = await phone.openModel({ path })
  const { page } = viewer
  const names = page.locator('.named-view-row strong')
  const remove = (name: string) => page.locator('.named-view-row', { hasText: name }).getByText('删除').tap()
  const openViews = async () => {
    await page.tap('#viewButton')
    await page.tap('#namedViewsButton')
  }
  await openViews()
  for (let view = 0; view < 3; view++) await page.tap('#saveNamedView')
  await remove('查看视图 1')
  await page.locator('[data-answer="no"]').last().tap()
  expect(await names.count()).toBe(3)
  await remove('查看视图 1')
  await page.getByText('确认删除').tap()
  // Views 2 and 3 remain, so a number taken from their count would give a second 3; the new view
  // must be number 4.
  await page.tap('#saveNamedView')
  expect(await names.allTextContents()).toEqual(['查看视图 2', '查看视图 3', '查看视图 4'])
  await page.tap('#closeNamedViewsFooter')

  await viewer.chooseFile({ name: '二.3dm', bytes })
  expect(await page.textContent('#questionText')).toContain('当前模型的命名视图将丢失')
  await page.locator('.button[data-answer="no"]:enabled').tap()
  await page.tap('#viewButton')
  await page.tap('#saveViewSessionButton')
  await viewer.toastText('已保存“查看快照')
  await openViews()
  // The snapshot just saved holds this view, so it goes without the confirmation that view 1
  // needed.
  await remove('查看视图 2')
  await expect.poll(() => names.allTextContents()).toEqual(['查看视图 3', '查看视图 4'])
  await page.tap('#closeNamedViewsFooter')
  await viewer.openModel({ name: '二.3dm', bytes })
  expect(viewer.problems).toEqual([])
})
