import { type FileFacts, nameWithoutCopyNumber } from './file_facts.ts'
import { readStoredText, type TextStore, writeStoredText } from './storage.ts'
import { listOf } from './stored_values.ts'
import { textHash } from './text_hash.ts'

/** Something that was saved for another version of the open file, and may be taken over. */
export interface VersionOffer<Item> {
  readonly item: Item
  /** Stays the same when the item is taken over. */
  readonly id: string
  readonly file: FileFacts
}

const answersKey = 'tavik-answered-offers-v1'
/** Some ten characters each. The oldest ones beyond that are forgotten, and asked again. */
const mostAnswers = 2000

/**
 * What the user neither took nor declined yet. An answer is about the item as one version has it: what this one takes over, it
 * hands on to the next.
 */
export function openOffers<Item>(
  store: TextStore | null,
  offers: readonly VersionOffer<Item>[],
  ownIds: Iterable<string>,
): VersionOffer<Item>[] {
  const answered = new Set(readAnswers(store))
  const known = new Set(ownIds)
  return offers.filter((offer) => {
    if (known.has(offer.id) || answered.has(answerTo(offer))) return false
    known.add(offer.id)
    return true
  })
}

/** How many come in: of a list that gets too long the oldest ones leave, wherever they are from. */
export const countTakenOver = <Item>(offers: readonly VersionOffer<Item>[], leaving: readonly Item[]) =>
  offers.filter(({ item }) => !leaving.includes(item)).length

export function noteAnswered(store: TextStore | null, offers: readonly VersionOffer<unknown>[]) {
  const answers = new Set([...readAnswers(store), ...offers.map(answerTo)])
  writeStoredText(store, answersKey, JSON.stringify([...answers].slice(-mostAnswers)))
}

function readAnswers(store: TextStore | null): string[] {
  try {
    return listOf(JSON.parse(readStoredText(store, answersKey) ?? '[]')).map(String)
  } catch {
    return []
  }
}

const answerTo = ({ id, file: { name, size } }: VersionOffer<unknown>) =>
  textHash(`${nameWithoutCopyNumber(name)}\n${size}\n${id}`)

/** Asked before an offer goes for good. `things` with their number and counting word. */
export const declineQuestion = (things: string) => ({
  title: '不带入',
  hint: '以后不再提示',
  text: `另一版本的 ${things}不带入当前模型，以后也不再提示。它们仍保存在那个版本中。`,
  confirmLabel: '不带入',
  cancelName: '取消',
})
