import { normalizeBoardNumberKey } from '../../base/model/board_numbers.ts'
import type { FieldComponentRecord } from '../../base/model/component_record.ts'
import { escapeForPattern } from './text_match.ts'

export interface ComponentHit {
  readonly component: FieldComponentRecord
  readonly query: string
  readonly score: number
}

const scores = { wholeNumber: 100, beginOfNumber: 80, partOfNumber: 65, name: 45, layer: 30, otherText: 20 }

const separators = '[-_./]*'

/**
 * What was typed, in the forms that are searched for. A phone's keyboard hides the dash: when nothing in the model reads like that,
 * GB310 and GB_310 mean the GB-310 that is there, and 1112 means both 1-112 and 11-12.
 */
export function queriesFor(components: readonly FieldComponentRecord[], typed: string): readonly string[] {
  const query = normalizeBoardNumberKey(typed)
  const characters = [...query.replace(new RegExp(separators, 'g'), '')]
  if (characters.length === 0 || components.some(({ searchText }) => searchText.includes(query)))
    return [query]
  const pattern = new RegExp(characters.map(escapeForPattern).join(separators), 'g')
  return [...new Set(components.flatMap(({ searchText }) => searchText.match(pattern) ?? []))]
}

/** The best hits first, equally good ones as they stand in the model. */
export function queryComponents(
  components: readonly FieldComponentRecord[],
  queries: readonly string[],
): ComponentHit[] {
  const hits: ComponentHit[] = []
  for (const component of components) {
    // It holds whatever the scores look at, so this one test sorts out nearly everything.
    const found = queries.filter((query) => component.searchText.includes(query))
    const [best] = found
      .map((query) => ({ component, query, score: scoreOf(component, query) }))
      .sort((one, other) => other.score - one.score)
    if (best) hits.push(best)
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
