import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Phone, startPhone } from '../support/page_driver.ts'

let phone: Phone

beforeAll(async () => {
  phone = await startPhone()
})

afterAll(() => phone?.close())

test.each([
  { width: 412, height: 915 },
  { width: 360, height: 640 },
  { width: 915, height: 412 },
])(
  'on a page of $width × $height every panel fits and every control can be hit with a glove',
  async (viewport) => {
    const viewer = await phone.openViewer({ viewport })
    const faults = await viewer.page.evaluate(() => {
      const found: string[] = []
      const smallestTouch = 43.5
      document.getElementById('toolbar')!.classList.remove('hidden')
      for (const panel of document.querySelectorAll<HTMLElement>(
        '.topbar, .menu, .panel, .dialog, .page-panel',
      )) {
        const classesBefore = panel.className
        panel.classList.remove('hidden')
        panel.classList.add('open')
        panel.style.transition = 'none'
        const name = panel.id || panel.className
        const card = (panel.querySelector('.dialog-card') ?? panel).getBoundingClientRect()
        if (
          card.left < 0 ||
          card.top < 0 ||
          card.right > innerWidth + 0.5 ||
          card.bottom > innerHeight + 0.5
        ) {
          found.push(`${name} reaches over the page's edge`)
        }
        for (const control of panel.querySelectorAll<HTMLElement>(
          'button, select, textarea, summary, input',
        )) {
          // Ticks and switches are hit by their whole label.
          const target = control.matches('[type=checkbox], [type=radio]')
            ? control.closest('label')!
            : control
          const { width, height } = target.getBoundingClientRect()
          if (width === 0 || control.matches('.dialog-backdrop')) continue
          const label = control.id || control.textContent!.trim() || control.className
          if (Math.min(width, height) < smallestTouch) found.push(`${name}: ${label} is ${width} × ${height}`)
          if (control.matches('button') && control.scrollWidth > control.clientWidth + 1) {
            found.push(`${name}: the text of ${label} is cut off`)
          }
        }
        panel.className = classesBefore
      }
      return found
    })
    expect(faults).toEqual([])
    await viewer.close()
  },
)
