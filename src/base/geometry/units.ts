/** Millimetres per length unit, by the number that a 3DM file gives the unit. */
const MILLIMETERS_BY_UNIT_CODE: Record<number, number> = {
  1: 0.001, // micron
  2: 1,
  3: 10,
  4: 1000,
  5: 1e6,
  6: 2.54e-5, // microinch
  7: 0.0254, // mil
  8: 25.4,
  9: 304.8,
  10: 1609344, // mile
  12: 1e-7, // ångström
  13: 1e-6, // nanometre
  14: 100,
  15: 1e4,
  16: 1e5,
  17: 1e9,
  18: 1e12,
  19: 914.4, // yard
  20: 25.4 / 72, // printer point
  21: 25.4 / 6, // printer pica
  22: 1852000, // nautical mile
  23: 1.495978707e14, // astronomical unit
  24: 9.4607304725808e18, // light year
  25: 3.0856775814913671e19, // parsec
}

/** Where a length must not be too short: a model without a unit may be one of metres. */
export const unknownUnitMm = 1000
/** Where it must be neither too short nor too long: between metres and millimetres. */
export const middlingUnitMm = 32

/** Null for no unit, custom units and unknown numbers. */
export function millimetersPerUnitCode(code: number | undefined): number | null {
  return MILLIMETERS_BY_UNIT_CODE[code ?? 0] ?? null
}

/** What lengths are read and typed in. `unit`: millimetres per model unit, null when unknown. */
export const lengthUnit = (unit: number | null) => (unit ? 'mm' : '模型单位')
