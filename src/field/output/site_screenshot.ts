import { Box3 } from 'three'
import { viewTitles } from '../../base/view/view_names.ts'
import type { MarkedViews } from '../../markup_tools/marked_views.ts'
import { overlap } from '../../measure/core/label_placement.ts'
import type { LabelBox } from '../../measure/records.ts'
import { createScreenOutline } from '../../selection/core/window_geometry.ts'
import type { App } from '../app.ts'
import { downloadFileName, pictureTitle, viewLostText } from '../core/output_texts.ts'
import { componentInQuestion } from '../selected_component.ts'
import { createFooterTexts } from './footer_texts.ts'
import { downloadDataUrl, savePicture, shareFile, shareThroughHost } from './host_pictures.ts'
import { createMarkupPainter } from './markup_painter.ts'
import { layOutFooter, paintFooter, paintSiteWatermarkBehind } from './picture_frame.ts'
import { encodePng } from './png_encoding.ts'

const quadMessageMs = 4800
const failureMessageMs = 5000
const gapMessageMs = 6000

/** The picture of field work: the view with its markups, and below it what it is about. */
export function createSiteScreenshot(app: App, { viewOfPicture, hiddenMarks }: MarkedViews) {
  const { ui, session, shell, display, navigation, measure, field } = app
  const { paintMarkups } = createMarkupPainter(app)
  const { footerTexts } = createFooterTexts(app)

  /** `gap`: what the user has to know of numbers and marks that are missing; else empty. */
  function composeSiteScreenshot(): { picture: HTMLCanvasElement; gap: string } {
    if (session.shell.renderer.getContext().isContextLost()) throw new Error(viewLostText)
    leaveQuadView()
    field.claimMarks()
    drawViewWithoutHandles()
    const { width, height } = ui.canvas
    const pixelScale = width / Math.max(1, ui.viewport.clientWidth)
    const picture = document.createElement('canvas')
    // Chinese characters look different in other languages.
    picture.lang = document.documentElement.lang
    const pen = picture.getContext('2d')
    if (!pen) throw new Error('无法创建截图画布')
    const footer = layOutFooter(pen, footerTexts(), { width, height, pixelScale })
    picture.width = width
    picture.height = Math.floor(height + footer.height)
    const camera = session.views.activeCamera
    const safe = measure.labelSafeArea(pixelScale)
    const foldedCount = paintMarkups(pen, { camera, width, height, pixelScale, safe, taken: [] })
    // The marks come first, alone: so it can be seen which corner they leave free. All else goes behind them.
    pen.globalCompositeOperation = 'destination-over'
    paintSiteWatermarkBehind(pen, { width, height, pixelScale }, (corner) => isUnmarked(corner, pen))
    pen.drawImage(ui.canvas, 0, 0)
    pen.globalCompositeOperation = 'source-over'
    paintFooter(pen, footer, { top: height, width, pixelScale })
    const hiddenCount = hiddenMarks().length
    const gaps = [
      foldedCount > 0 && `；${foldedCount} 个尺寸太挤，只画了圆点，放大后再截图可见数字`,
      hiddenCount > 0 && `；另有 ${hiddenCount} 个标记画在其他视图中，不在此图`,
    ]
    return { picture, gap: gaps.filter(Boolean).join('') }
  }

  /** Whether nothing was marked in a part of the view. What lies in a plane is in the scene, not among the painted marks. */
  function isUnmarked(box: LabelBox, marksPen: CanvasRenderingContext2D): boolean {
    const { left, top, right, bottom } = box
    if (marksPen.getImageData(left, top, right - left, bottom - top).data.some(Boolean)) return false
    const { width, height } = ui.canvas
    return session.markupTools.planarMarkupGroup.children.every((mark) => {
      const outline = createScreenOutline(session.views.activeCamera, width, height)
      outline.addBox(new Box3().setFromObject(mark))
      const seen = outline.result()
      return !seen || !overlap(seen, box)
    })
  }

  /** Markups are drawn over one view only. It stays the shown one afterwards. */
  function leaveQuadView() {
    if (!session.views.quadViewActive) return
    field.claimMarks()
    const view = viewOfPicture()
    navigation.maximizeQuadView(view)
    shell.showToast(`为保证截图准确，已放大${viewTitles[view]}；截图后保持当前视窗`, quadMessageMs)
  }

  /** The canvas keeps this frame until it is copied. */
  function drawViewWithoutHandles() {
    const shownHandles = session.display.gizmoHandles.filter((handle) => handle.visible)
    for (const handle of shownHandles) handle.visible = false
    const pixelScale = ui.canvas.height / Math.max(1, ui.canvas.clientHeight)
    try {
      display.drawForPicture(pixelScale, () => display.renderMainFrame(session.views.activeCamera))
    } finally {
      for (const handle of shownHandles) handle.visible = true
      display.requestRedraw()
    }
  }

  function siteScreenshotTitle(): string {
    return pictureTitle(session.opened.openFileInfo?.name, componentInQuestion(app)?.name || undefined)
  }

  async function saveSiteScreenshot() {
    const title = siteScreenshotTitle()
    const { picture, gap } = composeSiteScreenshot()
    const { dataUrl } = await encodePng(picture)
    const fileName = downloadFileName('Tavik3DM截图', session.opened.openFileInfo?.name)
    const place = await savePicture(dataUrl, title, fileName)
    const saved = place === 'album' ? '截图已提交到系统相册' : '当前环境无相册接口，已下载PNG图片'
    shell.showToast(saved + gap, gap ? gapMessageMs : undefined)
  }

  async function shareSiteScreenshot() {
    const title = siteScreenshotTitle()
    const { picture, gap } = composeSiteScreenshot()
    const { blob, dataUrl } = await encodePng(picture)
    // The user comes back from the app that the picture goes to.
    if (gap) shell.showToast(`截图已生成${gap}`, gapMessageMs)
    if (shareThroughHost(dataUrl, title)) return
    const file = new File([blob], `Tavik现场定位_${Date.now()}.png`, { type: 'image/png' })
    if (await shareFile(file, title)) return
    downloadDataUrl(dataUrl, file.name)
    if (!gap) shell.showToast('截图已生成')
  }

  /** Makes the picture and hands it over; false when that failed, which the user was told. */
  async function makeSiteScreenshot(action: 'save' | 'share'): Promise<boolean> {
    try {
      await (action === 'save' ? saveSiteScreenshot() : shareSiteScreenshot())
      return true
    } catch (error) {
      console.error(error)
      const reason = (error as Error)?.message || '未知错误'
      shell.showToast(`截图${action === 'save' ? '保存' : '分享'}失败：${reason}`, failureMessageMs)
      return false
    }
  }

  return { makeSiteScreenshot, siteScreenshotTitle }
}
