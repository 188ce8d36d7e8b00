import type { WorkplaneRecord } from '../records.ts'

/** The world's XY plane at the origin, as a new record. */
export function worldXYWorkplane(): WorkplaneRecord {
  return {
    ok: true,
    origin: [0, 0, 0],
    xAxis: [1, 0, 0],
    yAxis: [0, 1, 0],
    zAxis: [0, 0, 1],
    source: 'world-xy',
    rightHanded: true,
  }
}
