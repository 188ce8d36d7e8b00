import { CanvasTexture, LinearFilter, SRGBColorSpace, type Texture } from 'three'

/** Sides of a small page in texture pixels: enough for some dozens of labels, and half a megabyte. */
const smallPage = { width: 512, height: 256 }
/** A larger one takes four times as long to send for each pixel, and the page's thread waits for that. */
const largestPageSide = 1024
/** Empty texture pixels between pictures: neighbouring ones are mixed when they are drawn, and when they shrink. */
const gap = 4

/**
 * Texture pixels of all pages together: 128 MB on the graphics card, and as much in the page. The web view of a phone ends when it
 * needs several times that. Some 1,400 texts fit in as sharp as on the sharpest screen; of more, all pictures shrink.
 */
export const mostPixels = 32 * 1024 * 1024
/** Of the sides of a picture, each time. */
const shrinkage = 0.75

interface Size {
  readonly width: number
  readonly height: number
}

interface Page extends Size {
  context: CanvasRenderingContext2D
  readonly whole: CanvasTexture<HTMLCanvasElement>
  /** Of the pictures that are not disposed of. */
  readonly textures: Set<Texture>
  /** Where the next picture goes: pictures stand in rows, each as high as its highest one. */
  x: number
  y: number
  rowHeight: number
  /** The graphics card has it. With each further picture, all of it goes there again. */
  isSent: boolean
  /** What is left of the sides of its pictures. */
  scale: number
}

const pixelsOf = ({ whole: { image } }: Page) => image.width * image.height

/** Where to paint a picture, and the texture that shows nothing else. */
export interface PicturePlace {
  readonly context: CanvasRenderingContext2D
  readonly left: number
  readonly top: number
  readonly texture: Texture<HTMLCanvasElement>
}

/**
 * Puts the pictures of many labels on few canvases. A canvas and a texture for each would take most of the time in which a
 * site plan with thousands of texts opens, and each would be a call to the graphics card in every frame. The textures of one
 * page have the same `source`, and each shows its own part of it.
 *
 * `send` gives a page that is full to the graphics card. With all of them left to the first frame, that would take seconds.
 */
export function createLabelPages(
  createCanvas: () => HTMLCanvasElement,
  send: (page: Texture) => void = () => {},
) {
  let open: Page | null = null
  /** Those with the sharpest pictures come first. */
  const pages = new Set<Page>()
  /** Of new pictures. */
  let scale = 1
  let isShrinking = false

  function addPicture(width: number, height: number): PicturePlace {
    // Pictures that are larger than the pages have one of their own, just as large as they are.
    if (Math.max(width, height) > largestPageSide) return placeOn(openPage(width, height), width, height)
    while (!open || !hasRoom(open, width, height)) {
      const size = open && !open.isSent ? larger(open) : smallPage
      // Where there are so many that they shrink, they would have to be sent again and again.
      if (open && scale === 1) sendPage(open)
      open = openPage(size.width, size.height)
    }
    return placeOn(open, width, height)
  }

  function openPage(width: number, height: number): Page {
    makeRoom(width * height)
    const canvas = newCanvas(width, height)
    const context = contextOf(canvas)
    const whole = new CanvasTexture(canvas)
    whole.colorSpace = SRGBColorSpace
    whole.minFilter = LinearFilter
    whole.generateMipmaps = false
    // The browser would turn it over, which takes twice as long as sending it.
    whole.flipY = false
    const place = { width, height, x: 0, y: 0, rowHeight: 0 }
    return { ...place, context, whole, textures: new Set(), isSent: false, scale }
  }

  function newCanvas(width: number, height: number): HTMLCanvasElement {
    return Object.assign(createCanvas(), { width, height })
  }

  function makeRoom(pixels: number) {
    let used = [...pages].reduce((sum, page) => sum + pixelsOf(page), 0)
    for (const page of pages) {
      if (used + pixels <= mostPixels) return
      used -= pixelsOf(page)
      shrink(page)
      used += pixelsOf(page)
    }
  }

  function shrink(page: Page) {
    const { image, source } = page.whole
    const canvas = newCanvas(Math.ceil(image.width * shrinkage), Math.ceil(image.height * shrinkage))
    page.context = contextOf(canvas)
    page.context.drawImage(image, 0, 0, canvas.width, canvas.height)
    source.data = canvas
    // The graphics card can't change the size of what it has.
    isShrinking = true
    for (const texture of page.textures) texture.dispose()
    isShrinking = false
    page.whole.needsUpdate = true
    page.isSent = false
    page.scale *= shrinkage
    scale = page.scale
    if (page === open) open = null
    pages.delete(page)
    pages.add(page)
  }

  function placeOn(page: Page, width: number, height: number): PicturePlace {
    const { context, x: left, y: top } = page
    const texture = page.whole.clone()
    // Labels begin at the bottom, canvases at the top.
    texture.repeat.set(width / page.width, -height / page.height)
    texture.offset.set(left / page.width, (top + height) / page.height)
    texture.onUpdate = () => {
      page.isSent = true
    }
    texture.addEventListener('dispose', () => {
      if (isShrinking) return
      page.textures.delete(texture)
      if (page.textures.size > 0) return
      pages.delete(page)
      if (page === open) open = null
      if (pages.size === 0) scale = 1
    })
    page.textures.add(texture)
    pages.add(page)
    page.x += width + gap
    page.rowHeight = Math.max(page.rowHeight, height)
    return { context, left, top, texture }
  }

  function sendPage({ textures, isSent }: Page) {
    const last = [...textures].at(-1)
    if (last && !isSent) send(last)
  }

  /** Sends the pages that the graphics card does not have yet, one with each step. */
  function* sendRest() {
    for (const page of pages) {
      sendPage(page)
      yield
    }
  }

  return { addPicture, sendRest, pictureScale: () => scale }
}

/** Painted once and read once, for the texture: the graphics card would only make it wait. */
const contextOf = (canvas: HTMLCanvasElement) => canvas.getContext('2d', { willReadFrequently: true })!

/** While a file is read, each page is twice as large as the one before: few pages, and not much of them empty. */
function larger({ width, height }: Size): Size {
  return width > height ? { width, height: width } : { width: Math.min(2 * width, largestPageSide), height }
}

const isSmall = ({ width }: Size) => width === smallPage.width

/** Makes room by beginning a new row where the last one is full. */
function hasRoom(page: Page, width: number, height: number): boolean {
  if (page.isSent && !isSmall(page)) return false
  if (page.x + width > page.width) {
    page.x = 0
    page.y += page.rowHeight + gap
    page.rowHeight = 0
  }
  return page.x + width <= page.width && page.y + height <= page.height
}
