import { CanvasTexture, LinearFilter, SRGBColorSpace, type Texture } from 'three'

/** Sides of a small page in texture pixels: enough for some dozens of labels, and half a megabyte. */
const smallPage = { width: 512, height: 256 }
/** A larger one takes four times as long to send for each pixel, and the page's thread waits for that. */
const largestPageSide = 1024
/** Empty texture pixels between pictures: neighbouring ones are mixed when they are drawn. */
const gap = 2

interface Size {
  readonly width: number
  readonly height: number
}

interface Page extends Size {
  readonly context: CanvasRenderingContext2D
  readonly whole: CanvasTexture<HTMLCanvasElement>
  /** Where the next picture goes: pictures stand in rows, each as high as its highest one. */
  x: number
  y: number
  rowHeight: number
  /** The graphics card has it. With each further picture, all of it goes there again. */
  isSent: boolean
  /** Of the picture that came last. */
  texture: Texture | null
}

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

  function addPicture(width: number, height: number): PicturePlace {
    // Pictures that are larger than the pages have one of their own, just as large as they are.
    if (Math.max(width, height) > largestPageSide) return placeOn(openPage(width, height), width, height)
    while (!open || !hasRoom(open, width, height)) {
      const size = open && !open.isSent ? larger(open) : smallPage
      if (open?.texture && !open.isSent) send(open.texture)
      open = openPage(size.width, size.height)
    }
    return placeOn(open, width, height)
  }

  function openPage(width: number, height: number): Page {
    const canvas = createCanvas()
    canvas.width = width
    canvas.height = height
    // Painted once and read once, for the texture: the graphics card would only make it wait.
    const context = canvas.getContext('2d', { willReadFrequently: true })!
    const whole = new CanvasTexture(canvas)
    whole.colorSpace = SRGBColorSpace
    whole.minFilter = LinearFilter
    whole.generateMipmaps = false
    // The browser would turn it over, which takes twice as long as sending it.
    whole.flipY = false
    return { context, whole, width, height, x: 0, y: 0, rowHeight: 0, isSent: false, texture: null }
  }

  return { addPicture }
}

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

function placeOn(page: Page, width: number, height: number): PicturePlace {
  const { context, x: left, y: top } = page
  const texture = page.whole.clone()
  // Labels begin at the bottom, canvases at the top.
  texture.repeat.set(width / page.width, -height / page.height)
  texture.offset.set(left / page.width, (top + height) / page.height)
  texture.onUpdate = () => {
    page.isSent = true
  }
  page.texture = texture
  page.x += width + gap
  page.rowHeight = Math.max(page.rowHeight, height)
  return { context, left, top, texture }
}
