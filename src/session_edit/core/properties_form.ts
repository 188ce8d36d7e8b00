import type { UserStringPairs } from '../../base/model/decoded_objects.ts'
import { isSixDigitColor } from '../../base/view/colors.ts'

/** Custom attributes are typed one a line, as "name=value". */
export const mostUserStrings = 40
const longestName = 80
const longestValue = 500
const longestObjectName = 120

export type UserStringProblem = 'format' | 'duplicate' | 'limit'

export function parseUserStringLines(text: string): UserStringPairs | UserStringProblem {
  const pairs: [string, string][] = []
  const names = new Set<string>()
  for (const line of text.split(/\r?\n/).map((typed) => typed.trim())) {
    if (!line) continue
    const separator = line.indexOf('=')
    const name = line.slice(0, separator).trim()
    const value = line.slice(separator + 1).trim()
    if (separator < 1 || !name || name.length > longestName || value.length > longestValue) return 'format'
    if (names.has(name.toLowerCase())) return 'duplicate'
    if (pairs.length === mostUserStrings) return 'limit'
    names.add(name.toLowerCase())
    pairs.push([name, value])
  }
  return pairs
}

export function formatUserStringLines(pairs: unknown): string {
  if (!Array.isArray(pairs)) return ''
  return pairs
    .filter((pair) => Array.isArray(pair) && String(pair[0] ?? '').trim() !== '')
    .slice(0, mostUserStrings)
    .map(([name, value]) => `${String(name).trim()}=${String(value ?? '').trim()}`)
    .join('\n')
}

/** Null leaves each object as it is. */
export interface PropertiesForm {
  /** Empty keeps the name. */
  readonly name: string
  readonly layerIndex: number | null
  /** Empty to follow the layer. */
  readonly color: string | null
  readonly visible: boolean | null
  readonly locked: boolean
  /** Null keeps those of the file, which may be more and longer than can be typed. */
  readonly userStrings: UserStringPairs | null
}

export function readPropertiesForm(typed: {
  name: string
  /** Empty for the objects' own ones, as the colour source. */
  layerIndex: string
  colorSource: string
  color: string
  /** Null when the user left it alone. */
  visible: boolean | null
  locked: boolean
  /** Null when the user left them alone. */
  userStrings: string | null
}): PropertiesForm | UserStringProblem {
  const userStrings = typed.userStrings === null ? null : parseUserStringLines(typed.userStrings)
  if (typeof userStrings === 'string') return userStrings
  const color = isSixDigitColor(typed.color) ? typed.color.toLowerCase() : '#ffffff'
  return {
    name: typed.name.trim().slice(0, longestObjectName),
    layerIndex: typed.layerIndex === '' ? null : Number(typed.layerIndex),
    color: typed.colorSource === '' ? null : typed.colorSource === 'object' ? color : '',
    visible: typed.visible,
    locked: typed.locked,
    userStrings,
  }
}
