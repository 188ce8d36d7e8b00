import { clampSizeLevel, fontSizeForLevel } from '../../base/markup/size_scale.ts'

/**
 * Height in model units of a text that lies in a plane: millimetres by its level, but at least as tall as it looked on the
 * screen where it was placed. Unknown units and scales are 0.
 */
export function planarTextWorldHeight(
  sizeLevel: number,
  {
    worldUnitsPerPixel,
    millimetersPerModelUnit,
  }: { worldUnitsPerPixel: number; millimetersPerModelUnit: number },
): number {
  const millimeters = planarTextMillimeters(clampSizeLevel(sizeLevel))
  const physical = millimetersPerModelUnit > 0 ? millimeters / millimetersPerModelUnit : millimeters
  return Math.max(physical, fontSizeForLevel(sizeLevel) * worldUnitsPerPixel)
}

/** 0.1 at level 1, 4/3 at 30, 100 at 100, and from there on as many as the level says. */
function planarTextMillimeters(level: number): number {
  const atDefault = 4 / 3
  if (level <= 30) return 0.1 + ((level - 1) * (atDefault - 0.1)) / 29
  if (level < 100) return atDefault + ((level - 30) * (100 - atDefault)) / 70
  return level
}
