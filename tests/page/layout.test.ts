/*
 * Opens the page at several sizes, reveals its panels from inside the browser and measures whether
 * their contents fit, can be hit and stay in sight. Each test gathers its findings as texts and
 * compares the list with an empty one, so a failure names all faults of that run together. Panels
 * are changed through their classes without the page's own code, and the classes are put back
 * before the next panel is measured.
 */
import { expect, test } from 'vitest'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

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
        // The whole class text is kept and put back at the end of the loop, so that one open panel
        // does not lie over the next.
        const classesBefore = panel.className
        panel.classList.remove('hidden')
        panel.classList.add('open')
        // With a transition running, the box would be measured somewhere on its way and not at its
        // final place.
        panel.style.transition = 'none'
        const name = panel.id || panel.className
        // A dialog is measured by its card when it has one; other panels are measured themselves.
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
          // A width of 0 means that the control is not laid out at present, so there is nothing to
          // hit.
          if (width === 0 || control.matches('.dialog-backdrop')) continue
          const label = control.id || control.textContent!.trim() || control.className
          // The shorter side decides: 60 × 43 is reported, 44 × 44 is not.
          if (Math.min(width, height) < smallestTouch) found.push(`${name}: ${label} is ${width} × ${height}`)
          // scrollWidth and clientWidth are rounded to whole pixels, so a difference of 1 is let
          // pass.
          if (control.matches('button') && control.scrollWidth > control.clientWidth + 1) {
            found.push(`${name}: the text of ${label} is cut off`)
          }
        }
        panel.className = classesBefore
      }
      return found
    })
    expect(faults).toEqual([])
  },
)

test('with twice the system text size nothing leaves its panel, and names are not cut off', async () => {
  const viewer = await phone.openViewer({ viewport: { width: 360, height: 640 } })
  const faults = await viewer.page.evaluate(() => {
    // A web view enlarges the letters; lengths stay as they are.
    const root = document.documentElement.style
    for (const [name, size] of Object.entries({ '--text-small': 26, '--text': 30, '--text-large': 36 }))
      root.setProperty(name, `${size}px`)

    const reachesOut = (inner: Element, outer: Element) => {
      const [part, whole] = [inner, outer].map((element) => element.getBoundingClientRect())
      // Up to 1 pixel is let pass on each side: with a panel ending at 350, a part ending at 350.8
      // fits and one ending at 351.5 does not.
      const isOut = part!.left < whole!.left - 1 || part!.right > whole!.right + 1
      // Parts without a width are not laid out. The lower edge counts for .object-info alone.
      return part!.width > 0 && (isOut || (outer.matches('.object-info') && part!.bottom > whole!.bottom + 1))
    }
    const found: string[] = []
    for (const panel of document.querySelectorAll('.panel, .dialog-card, .object-info')) {
      // A card is usually hidden through the element around it, so the parent is looked at too.
      // Only elements that had the class get it back.
      const hidden = [panel, panel.parentElement!].filter((element) => element.classList.contains('hidden'))
      for (const element of hidden) element.classList.remove('hidden')
      // The card gets sample contents, so that there is text to measure without a selection.
      if (panel.matches('.object-info')) panel.innerHTML = '<strong>GB-312</strong><span>图层：3F 面板</span>'
      for (const part of panel.querySelectorAll('button, input, select, output, strong, span')) {
        if (reachesOut(part, panel))
          found.push(`${panel.id || panel.className}: ${part.id || part.textContent}`)
      }
      for (const element of hidden) element.classList.add('hidden')
    }
    return found
  })
  expect(faults).toEqual([])
})

test('on a phone on its side the keyboard leaves the field being typed into in sight', async () => {
  const viewer = await phone.openViewer({ viewport: { width: 915, height: 180 } })
  const hiddenFields = await viewer.page.evaluate(async () => {
    const found: string[] = []
    const fields = document.querySelectorAll<HTMLInputElement>(
      'textarea, input:is([type=text], [type=search], [type=number]):enabled',
    )
    for (const field of fields) {
      const panel = field.closest<HTMLElement>('.panel, .dialog, .page-panel')!
      const shown: Element[] = []
      // The field is laid out only if nothing around it is hidden, so the walk goes up to the body
      // and notes what has to be hidden again.
      for (let element: Element = field; element !== document.body; element = element.parentElement!) {
        if (element.classList.contains('hidden')) shown.push(element)
      }
      for (const element of shown) element.classList.remove('hidden')
      panel.style.transition = 'none'
      panel.classList.add('open')
      field.focus()
      // Focusing may scroll the field into sight over the next frames, so the place is read only
      // after four of them.
      for (let frame = 0; frame < 4; frame++) await new Promise(requestAnimationFrame)
      const { left, top, height } = field.getBoundingClientRect()
      // The topmost element at that point must be the field itself; a cover gives another element
      // and a point outside the page gives null. At a page height of 180, a field of height 44
      // passes with its top at 150 (y = 172) but not at 160 (y = 182).
      if (document.elementFromPoint(left + 16, top + height / 2) !== field) found.push(field.id)
      field.blur()
      panel.classList.remove('open')
      for (const element of shown) element.classList.add('hidden')
    }
    return found
  })
  expect(hiddenFields).toEqual([])
})
