/*
 * Checks how label pictures are packed onto shared texture pages: their places, the memory they
 * take, when a page is sent and how the scale gives way under a large load. Canvases come from a
 * test helper, and callbacks play the graphics card. Textures on the same page share one source,
 * so the tests tell pages apart by that.
 */
import type { Texture } from 'three'
import { expect, test } from 'vitest'
import { labelSurface } from '../../../tests/support/label_surface.ts'
import { createLabelPages, mostPixels, type PicturePlace } from './label_pages.ts'

const pages = (send?: (page: Texture) => void) => createLabelPages(labelSurface.createCanvas, send)

const sizeOf = ({ texture }: PicturePlace) => [texture.image.width, texture.image.height]

/** The part of its page that a texture shows, in texture pixels from the top left. */
function shownPart({ texture }: PicturePlace): number[] {
  const { image, offset, repeat } = texture
  // The repeat is negative in y because the picture is turned over, and the offset then marks its
  // lower edge. On a page 256 high, a picture of 30 at the top has a repeat of -30/256 and an
  // offset of 30/256, which gives height 30 and top 0.
  const height = -repeat.y * image.height
  return [offset.x * image.width, offset.y * image.height - height, repeat.x * image.width, height]
}

test('pictures stand beside each other on few pages, and each texture shows its own', () => {
  const { addPicture } = pages()
  const places = Array.from({ length: 10_000 }, (_, index) => addPicture(40 + (index % 30), 30 + (index % 2)))
  const sources = new Set(places.map(({ texture }) => texture.source))
  expect(sources.size).toBeLessThan(30)
  const painted = places.reduce((sum, _, index) => sum + (40 + (index % 30)) * (30 + (index % 2)), 0)
  const held = [...sources].reduce((sum, { data }) => sum + data.width * data.height, 0)
  // At most two fifths may be added by gaps and unfilled pages.
  expect(held).toBeLessThan(painted * 1.4)

  const taken = new Set<string>()
  for (const [index, place] of places.entries()) {
    const part = shownPart(place).map(Math.round)
    expect(part).toEqual([place.left, place.top, 40 + (index % 30), 30 + (index % 2)])
    // Page, left and top together must not occur twice, or two pictures would share a corner.
    const corner = `${[...sources].indexOf(place.texture.source)} ${part[0]} ${part[1]}`
    expect(taken).not.toContain(corner)
    taken.add(corner)
  }
})

test('each full page is sent while the next one is painted, and the last one is left to the first frame', () => {
  const sent: Texture[] = []
  const { addPicture } = pages((page) => sent.push(page))
  const places = Array.from({ length: 2000 }, () => addPicture(60, 30))
  const lastOfPage = places.filter(
    ({ texture }, index) => texture.source !== places[index + 1]?.texture.source,
  )
  // A page is sent by the texture of its last picture; the page still open at the end is missing
  // from the list.
  expect(sent).toEqual(lastOfPage.slice(0, -1).map(({ texture }) => texture))
  expect(sent.length).toBeGreaterThan(3)
})

test('a few labels take little memory, and a long note takes no more than it needs', () => {
  const { addPicture } = pages()
  expect(sizeOf(addPicture(60, 30))).toEqual([512, 256])
  expect(sizeOf(addPicture(2000, 90))).toEqual([2000, 90])
  expect(sizeOf(addPicture(60, 30))).toEqual([512, 256])
})

test('a large page that the graphics card has is not sent again for one more picture', () => {
  const { addPicture } = pages()
  // Stands in for the renderer, which calls onUpdate after an upload.
  const send = ({ texture }: PicturePlace) => texture.onUpdate?.(texture)
  const [small] = [addPicture(60, 30)]
  send(small)
  expect(addPicture(60, 30).texture.source).toBe(small.texture.source)

  const large = addPicture(600, 600)
  send(large)
  // The large page would have room, but using it would mean a second upload, so a new small page
  // is begun. The small page above was used again.
  const next = addPicture(60, 30)
  expect(sizeOf(large)).toEqual([1024, 1024])
  expect(sizeOf(next)).toEqual([512, 256])
})

test('thousands of texts share a limited memory, and each still shows its own part of a page', () => {
  // Remembers which image data of a page was sent last, so the check below fails if the data was
  // exchanged afterwards.
  const onCard = new Map<unknown, unknown>()
  const { addPicture, pictureScale, sendRest } = pages((page) => {
    onCard.set(page.source, page.source.data)
    page.onUpdate?.(page)
  })
  const add = () => addPicture(Math.ceil(240 * pictureScale()), Math.ceil(87 * pictureScale()))
  const places = Array.from({ length: 1000 }, add)
  expect(pictureScale()).toBe(1)
  // Repeat and offset are fractions of a page, so they can stay equal even when its pixels become
  // fewer.
  const parts = () => places.slice(0, 1000).map(({ texture: { repeat, offset } }) => [...repeat, ...offset])
  const before = parts()

  places.push(...Array.from({ length: 29_000 }, add))
  const sources = new Set(places.map(({ texture }) => texture.source))
  const pixels = [...sources].reduce((sum, { data }) => sum + data.width * data.height, 0)
  expect(pixels).toBeLessThan(mostPixels * 1.01)
  expect(pixels).toBeGreaterThan(mostPixels / 2)
  expect(parts()).toEqual(before)
  // The loop has no body: running the generator to its end is what sends the remaining pages.
  for (const _ of sendRest());
  expect([...sources].every((source) => onCard.get(source) === source.data)).toBe(true)

  // Once all textures are given back, new pictures are painted at full scale again.
  for (const { texture } of places) texture.dispose()
  expect(pictureScale()).toBe(1)
})
