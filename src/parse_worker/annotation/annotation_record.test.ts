/*
 * Checks `extractAnnotationData` in two ways: with objects made here in place of the core's, and
 * with two drawings that are decoded in full. `extract` builds an annotation, its style and a
 * document from a few members and returns the finished record. `coreDraws` works the arrow length
 * of the style into its lines, so their ends tell which style they were drawn with. The tests on
 * drawings are skipped when the models aren't there.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { decodeFile } from '../../../tests/support/decode.ts'
import { practiceModels } from '../../../tests/support/fixtures.ts'
import type { AnnotationLine, AnnotationRecord } from '../../base/model/decoded_objects.ts'
import { extractAnnotationData } from './annotation_record.ts'

/** The core can't make annotations: these have the members that they have there. */
class Wrapper {
  /**
   * There is no memory to free here, but the reading code releases what it gets from the core, so
   * each object needs the method.
   */
  delete() {}
}

const point = (X: number, Y: number) => ({ X, Y, Z: 0 })

/**
 * A plain function, because `extract` also passes it as the class `DimensionStyle`: an arrow
 * function can't be called with `new`, and the object returned here becomes the result.
 */
function styleOf(more: object = {}) {
  const style = new Wrapper()
  const facts = {
    name: 'mm',
    textHeight: 2.5,
    textGap: 1,
    dimensionScale: 1,
    lengthFactor: 1,
    arrowLength: 2,
    leaderArrowLength: 2,
    arrowBlockId1: '00000000-0000-0000-0000-000000000000',
  }
  return Object.assign(style, facts, {
    getFont: () => Object.assign(new Wrapper(), { familyName: 'SimHei', bold: true, italic: false }),
    encode: () => ({ archive3dm: 70, data: '' }),
    // Changes the object it is called on, as a scale of 10 turns an arrow length of 2 into 20. It
    // must therefore run on the annotation's own copy, not on the shared style.
    scaleLengthValues(this: typeof facts, factor: number) {
      this.arrowLength *= factor
    },
    ...more,
  })
}

/**
 * Leaving out `style` gives the default one, while null stands for a document that lacks it.
 * `unit` is the unit code of the model, 2 being millimetres. Other members go onto the annotation
 * as they are.
 */
interface StandIn {
  kind: string
  style?: ReturnType<typeof styleOf> | null
  unit?: number
  [member: string]: unknown
}

function extract({ kind, style = styleOf(), unit = 2, ...members }: StandIn): AnnotationRecord {
  // An anonymous class takes its name from the key that it is assigned to. That gives the object a
  // class named `DimLinear`, say, from which the kind is read.
  const annotation = Object.assign(new { [kind]: class extends Wrapper {} }[kind]!(), {
    dimensionStyleId: '1a',
    plainText: '',
    plainTextWithFields: '',
    plane: { origin: [0, 0, 0], xAxis: [1, 0, 0], yAxis: [0, 1, 0], zAxis: [0, 0, 1] },
    // The copy has no name, so `annotationStyle` has to take it over from the shared style; the
    // first test expects `mm`.
    getDimensionStyle: (parent: object) => Object.assign(new Wrapper(), parent, { name: '' }),
    getTextHeight: () => 3,
    getDimensionLengthDisplay: () => ({ value: 0 }),
    ...members,
  })
  // Each call needs a new document: style records are remembered by document and style id, and the
  // id is the same in all these tests.
  const document = {
    dimstyles: () => ({ findId: () => style }),
    settings: () => Object.assign(new Wrapper(), { modelUnitSystem: { value: unit } }),
  }
  const core = { File3dm: class extends Wrapper {}, DimensionStyle: styleOf }
  return extractAnnotationData(annotation as never, { core, document } as never)
}

/** What the core draws, with the arrow length of the style in place of its gaps. */
const coreDraws =
  (...lines: [number, number, number, number][]) =>
  ({ arrowLength }: { arrowLength: number }) => {
    // With an arrow length of 2, a line given as 0, 5, 0, 90 ends at a height of 92.
    const items = lines.map(([x1, y1, x2, y2]) =>
      Object.assign(new Wrapper(), { from: [x1, y1, 0], to: [x2, y2 + arrowLength, 0] }),
    )
    const list = Object.assign(new Wrapper(), { size: () => items.length, get: (at: number) => items[at] })
    return { lines: list, text_rect: new Wrapper() }
  }

const ends = ({ from, to }: AnnotationLine) => [...from.slice(0, 2), ...to.slice(0, 2)]

test('a text stands at its plane, in the font and size of its style, without lines', () => {
  const text = extract({ kind: 'Text', plainText: '  标高 +3.000 ', plainTextWithFields: '  标高 %<z>% ' })
  expect(text).toMatchObject({
    text: '标高 +3.000',
    plainTextWithFields: '  标高 %<z>% ',
    textPoint: [0, 0, 0],
    textDirection: null,
    displayLines: [],
    style: { name: 'mm', textHeight: 3, fontFace: 'SimHei', bold: true, arrowBlockId1: '', textLayout: null },
  })
  // Only dimensions are searched for outliers, so the count is missing here rather than 0.
  expect(text.diagnostics).not.toHaveProperty('skippedOutlierDisplayLines')
})

// The last two corners, (3, 4) and (8, 4), give the direction (1, 0). No `getDisplayLines` exists
// here, so the lines all come from the corners.
test('the text of a leader goes on where its line ends', () => {
  const leader = extract({
    kind: 'Leader',
    plainText: 'M12',
    points: [point(0, 0), point(3, 4), point(8, 4)],
  })
  expect(leader).toMatchObject({ text: 'M12', textPoint: [8, 4, 0], textDirection: [1, 0, 0] })
  expect(leader.displayLines).toHaveLength(5)
})

const length = {
  kind: 'DimLinear',
  points: {
    defpt1: point(0, 0),
    defpt2: point(500, 0),
    arrowpt1: point(0, 90),
    arrowpt2: point(500, 90),
    textpt: point(250, 90),
  },
}

test('a dimension keeps the lines of the core and gets its arrowheads', () => {
  // The third line is given with an end at 88 because the arrow length lifts it to 90, level with
  // its start. Three lines of the core and six for the arrowheads make nine.
  const { text, displayLines, diagnostics, textPoint } = extract({
    ...length,
    getDisplayLines: coreDraws([0, 5, 0, 90], [500, 5, 500, 90], [0, 90, 500, 88]),
  })
  expect({ text, textPoint }).toEqual({ text: '500', textPoint: [250, 90, 0] })
  expect(displayLines.slice(0, 2).map(ends)).toEqual([
    [0, 5, 0, 92],
    [500, 5, 500, 92],
  ])
  expect(displayLines).toHaveLength(9)
  expect(diagnostics.generatedFallbackAndArrowLines).toBe(6)
})

// The arrow length is 2 × 10 = 20 at scale, so the line ends at 90 + 20 = 110; without the scale
// it ends at 90 + 2 = 92.
test('a style with a scale gives the lines at that scale and without it', () => {
  const scaled = extract({
    ...length,
    style: styleOf({ dimensionScale: 10 }),
    getDisplayLines: coreDraws([0, 5, 0, 90]),
  })
  expect(ends(scaled.displayLines[0]!)).toEqual([0, 5, 0, 110])
  expect(ends(scaled.unscaledDisplayLines![0]!)).toEqual([0, 5, 0, 92])
  expect(scaled.style!.dimensionScale).toBe(10)
  expect(extract(length)).not.toHaveProperty('unscaledDisplayLines')
})

// 500 mm are 500 / 1000 = 0.5 m and 500 / 25.4 = 19.685 inches. Code 0 has no display unit, so the
// number stays as in the model.
test.each([
  ['the unit of the model', 0, '500'],
  ['metres', 5, '0.5'],
  ['inches', 7, '19.685'],
])('a dimension in a model in millimetres shows %s', (_, display, text) => {
  expect(extract({ ...length, getDimensionLengthDisplay: () => ({ value: display }) }).text).toBe(text)
})

test('without a style, or when the core fails to draw, a dimension is drawn from its points', () => {
  const getDisplayLines = () => {
    throw new Error('no lines')
  }
  const failed = extract({ ...length, getDisplayLines })
  const plain = extract({ ...length, getDisplayLines, style: null })
  expect(failed.displayLines).toHaveLength(9)
  expect(plain.displayLines).toHaveLength(9)
  expect(plain).toMatchObject({ style: null, text: '500' })
})

test('a text far away from its lines comes back to them, and the lines go', () => {
  const points = { ...length.points, textpt: point(90000, 0) }
  // The only line runs from (0, 0) to (100, 2), as the arrow length is added to its end. Its
  // middle, (50, 1), is where the text goes.
  const detached = extract({ ...length, points, getDisplayLines: coreDraws([0, 0, 100, 0]) })
  expect(detached).toMatchObject({
    textPoint: [50, 1, 0],
    displayLines: [],
    diagnostics: { repairedDetachedAnchor: 1, suppressedDetachedDisplayLines: 1 },
  })
})

const lamp = join(practiceModels, 'lamp_drawing.3dm')
const maze = join(practiceModels, 'maze_drawing.3dm')

async function annotationsOf(path: string): Promise<AnnotationRecord[]> {
  const { objects } = await decodeFile(new Uint8Array(readFileSync(path)))
  return objects.flatMap((object) => (object.objectType === 'Annotation' ? [object.geometry] : []))
}

/** Left, bottom, right and top of what is drawn. */
function extent({ displayLines }: AnnotationRecord) {
  // Without lines the result would be infinite, so this suits only annotations that have some.
  const points = displayLines.flatMap(({ from, to }) => [from, to])
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  // Rounding a value just below 0 gives `-0`, which `toEqual` tells apart from 0; that is why a
  // `-0` stands among the numbers expected below.
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)].map(
    (value) => Math.round(value * 10) / 10,
  )
}

test.skipIf(!existsSync(lamp))('the drawing of a lamp, in centimetres', async () => {
  const annotations = await annotationsOf(lamp)
  const texts = annotations.filter(({ kind }) => kind === 'Text')
  expect(texts.map(({ text }) => text.slice(0, 14))).toEqual([
    'Standard panel',
    'Standard panel',
    'Jupiter panel ',
    'Standard panel',
    'Standard panel',
  ])
  expect(texts[1]).toMatchObject({
    textPoint: [0, -6, 0],
    style: {
      textHeight: 1,
      fontFace: 'Helvetica',
      textLayout: { verticalAlignment: 0, horizontalAlignment: 0 },
    },
  })
  const dimensions = annotations.filter(({ kind }) => kind !== 'Text')
  expect(dimensions.map((dimension) => [dimension.text, ...extent(dimension)])).toEqual([
    ['2', 9.7, 0, 10.3, 2],
    ['78.3°', 19.7, -0, 22.3, 2.5],
    ['101.7°', 5.6, 27, 9.2, 30],
    ['22.7', 0, -4.5, 22.7, -0.5],
    ['10.274', 6.2, 30.5, 16.5, 33.5],
    ['30', 25.5, 0, 27.5, 30],
    ['0.3', 1.2, 1.1, 1.5, 1.7],
  ])
})

test.skipIf(!existsSync(maze))('the drawing of a maze, in inches and at a scale of 10', async () => {
  const [diameter, ...lengths] = await annotationsOf(maze)
  expect(diameter).toMatchObject({ text: 'Ø0.24', textDirection: [-1, 0, 0] })
  expect(lengths.map(({ text }) => text)).toEqual(['0.5', '0.5', '0.5', '0.5', '0.25'])
  // The scale doesn't touch the measured length: the first dimension spans 7.5 to 8 and its text
  // says 0.5.
  expect(lengths.map(extent)).toEqual([
    [7.5, 4.1, 8, 10.5],
    [5.1, 7.5, 13.8, 8],
    [-2.5, 7.5, -0.1, 8],
    [-2.7, 0, -0.1, 0.5],
    [1.8, 7.6, 2, 9.5],
  ])
})
