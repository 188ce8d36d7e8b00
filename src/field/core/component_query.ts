import { normalizeBoardNumberKey } from '../../base/model/board_numbers.ts'
import type { FieldComponentRecord } from '../records.ts'
import { escapeForPattern } from './text_match.ts'

export interface ComponentHit {
  readonly component: FieldComponentRecord
  readonly score: number
}

const scores = { wholeNumber: 100, beginOfNumber: 80, partOfNumber: 65, name: 45, layer: 30, otherText: 20 }

const separators = '[-_./]*'

/**
 * What was typed in the form that is searched for. A phone's keyboard hides the dash: when nothing in the model reads like that,
 * GB310 and GB_310 mean the GB-310 that is there.
 */
export function queryFor(components: readonly FieldComponentRecord[], typed: string): string {
  const query = normalizeBoardNumberKey(typed)
  const characters = [...query.replace(new RegExp(separators, 'g'), '')]
  if (characters.length === 0 || components.some(({ searchText }) => searchText.includes(query))) return query
  const pattern = new RegExp(characters.map(escapeForPattern).join(separators))
  for (const { searchText } of components) {
    const [alike] = pattern.exec(searchText) ?? []
    if (alike) return alike
  }
  return query
}

/** The best hits first, equally good ones as they stand in the model. */
export function queryComponents(components: readonly FieldComponentRecord[], query: string): ComponentHit[] {
  const hits: ComponentHit[] = []
  for (const component of components) {
    // It holds whatever the scores look at, so this one test sorts out nearly everything.
    if (component.searchText.includes(query)) hits.push({ component, score: scoreOf(component, query) })
  }
  return hits.sort((one, other) => other.score - one.score)
}

function scoreOf({ boardNumbers, names, layerPaths }: FieldComponentRecord, query: string): number {
  const ofNumbers = boardNumbers.reduce((best, number) => Math.max(best, numberScore(number, query)), 0)
  if (ofNumbers > 0) return ofNumbers
  const isIn = (text: string) => normalizeBoardNumberKey(text).includes(query)
  if (names.some(isIn)) return scores.name
  return layerPaths.some(isIn) ? scores.layer : scores.otherText
}

function numberScore(number: string, query: string): number {
  const key = normalizeBoardNumberKey(number)
  if (key === query) return scores.wholeNumber
  if (key.startsWith(query)) return scores.beginOfNumber
  return key.includes(query) ? scores.partOfNumber : 0
}
