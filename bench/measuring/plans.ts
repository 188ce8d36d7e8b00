/*
 * Lists what measuring should give on floor plans: points on the ground, each set with its right
 * value. Small helpers turn flat places into sizes. Distances get their value from their own two
 * aims, while angles, lengths, radii and areas carry a value written beside them. The model comes
 * from planFile, so the coordinates here have to match what that draws. One scene is for walls
 * with a thickness, the other for walls that are single lines.
 */
import type { Point3 } from '../../src/base/geometry/points.ts'
import { type PlanOptions, planFile } from '../../tests/support/fixtures.ts'
import type { KnownSize, Scene } from './scenes.ts'

type Place = readonly [x: number, y: number]

const onGround = ([x, y]: Place): Point3 => [x, y, 0]

/**
 * The value follows from the aims, so the two can't disagree: an inner wall from x = 5880 to x =
 * 6000 gives 120.
 */
const between = (kind: string, from: Place, to: Place): KnownSize => ({
  tool: 'distance',
  kind,
  aims: [from, to].map(onGround),
  value: Math.hypot(to[0] - from[0], to[1] - from[1]),
})

/**
 * The corner is the second place, between one on each leg. The value is in degrees and isn't
 * worked out from the places: from [6000, 240] to [9760, 4000] it goes 3760 both ways, hence 45.
 */
const angle = (kind: string, places: readonly [Place, Place, Place], value: number): KnownSize => ({
  tool: 'angle',
  kind,
  aims: places.map(onGround),
  value,
})

/**
 * The single aim of a radius lies on the arc, not at its centre. Values are in millimetres, but
 * those of areas in square metres.
 */
const at = (tool: 'length' | 'radius' | 'area', kind: string, place: Place, value: number): KnownSize => ({
  tool,
  kind,
  aims: [onGround(place)],
  value,
})

/**
 * Cosine and sine of 45 degrees, for aims halfway along a quarter circle: the door of 900 around
 * [5880, 1000] is aimed at near [5244, 1636].
 */
const round = Math.SQRT1_2

/**
 * Which areas are listed depends on the options. Floors are aimed at inside a room, outlines on
 * their line. A room from 240 to 5880 and from 240 to 7760 has 5.64 × 7.52 square metres.
 */
export const plan = (options: PlanOptions): Scene => ({
  file: () => planFile(options),
  // A door with its frame.
  unit: 1200,
  side: 'top',
  sizes: [
    between('length of the house', [0, 0], [10000, 0]),
    between('length of the house', [0, 8000], [10000, 8000]),
    between('depth of the house', [0, 0], [0, 8000]),
    between('width of a room', [240, 240], [5880, 240]),
    between('width of a room', [6000, 240], [9760, 240]),
    between('width of a room', [240, 5000], [5880, 5000]),
    between('depth of a room', [9760, 240], [9760, 4000]),
    between('depth of a room', [8000, 4120], [8000, 7760]),
    between('diagonal of a room', [6000, 240], [9760, 4000]),
    between('outer wall', [3000, 0], [3000, 240]),
    between('outer wall', [9760, 2500], [10000, 2500]),
    between('inner wall', [5880, 3000], [6000, 3000]),
    between('inner wall', [8000, 4000], [8000, 4120]),
    between('door', [5880, 1000], [5880, 1900]),
    between('door', [5880, 1000], [4980, 1000]),
    between('house to terrace', [0, -400], [0, 0]),
    angle(
      'corner of a room',
      [
        [3000, 240],
        [240, 240],
        [240, 3000],
      ],
      90,
    ),
    angle(
      'corner of a room',
      [
        [9760, 2000],
        [9760, 4000],
        [8000, 4000],
      ],
      90,
    ),
    angle(
      'corner of the house',
      [
        [5000, 0],
        [10000, 0],
        [10000, 4000],
      ],
      90,
    ),
    angle(
      'diagonal of a room',
      [
        [9760, 240],
        [6000, 240],
        [9760, 4000],
      ],
      45,
    ),
    at('radius', 'door swing', [5880 - 900 * round, 1000 + 900 * round], 900),
    at('radius', 'rounded corner', [800 * (1 - round), -2200 - 800 * round], 800),
    at('radius', 'rounded corner', [10000 - 800 * (1 - round), -2200 - 800 * round], 800),
    at('length', 'wall of the house', [5000, 8000], 10000),
    at('length', 'wall of the house', [0, 6000], 8000),
    at('length', 'wall of a room', [3000, 240], 5640),
    at('length', 'wall of a room', [9760, 6000], 3640),
    ...(options.floors
      ? [
          at('area', 'floor', [3000, 4000], 5.64 * 7.52),
          at('area', 'floor', [8000, 2000], 3.76 * 3.76),
          at('area', 'floor', [8000, 6000], 3.76 * 3.64),
        ]
      : []),
    ...(options.walls === 'outlines'
      ? [
          at('area', 'outline of the house', [10000, 6000], 80),
          at('area', 'outline of the house', [4000, 0], 80),
          at('area', 'outline of a room', [240, 3000], 5.64 * 7.52),
          at('area', 'outline of a room', [8000, 240], 3.76 * 3.76),
        ]
      : []),
  ],
})

/** Each wall is one line. */
export const planOfSingleLines = (): Scene => ({
  // Rooms reach up to the lines here: the one that is 5640 wide between walls of 240 and 120
  // becomes 6000.
  file: () => planFile({ walls: 'single' }),
  unit: 1200,
  side: 'top',
  sizes: [
    between('length of the house', [0, 0], [10000, 0]),
    between('length of the house', [0, 8000], [10000, 8000]),
    between('length of the house', [0, 5500], [10000, 5500]),
    between('depth of the house', [0, 0], [0, 8000]),
    between('depth of the house', [3000, 0], [3000, 8000]),
    between('width of a room', [0, 3000], [6000, 3000]),
    between('width of a room', [6000, 4000], [10000, 4000]),
    between('depth of a room', [10000, 4000], [10000, 8000]),
    between('depth of a room', [8000, 0], [8000, 4000]),
    between('diagonal of a room', [6000, 0], [10000, 4000]),
    between('house to terrace', [2000, -400], [2000, 0]),
    angle(
      'corner of a room',
      [
        [8000, 4000],
        [6000, 4000],
        [6000, 6000],
      ],
      90,
    ),
    at('length', 'wall of the house', [3000, 0], 10000),
    at('length', 'wall between rooms', [6000, 6500], 8000),
  ],
})
