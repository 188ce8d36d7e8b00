export type Point3 = readonly [number, number, number]

export interface ScreenPoint {
  readonly x: number
  readonly y: number
}
