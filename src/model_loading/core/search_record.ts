import type { ObjectSearchRecord } from '../records.ts'

type SearchedFacts = Omit<ObjectSearchRecord, 'baseCorpus' | 'componentText' | 'corpus'>

/**
 * The record of one object for search and filters. Its text is put together when something is first searched: the texts of a
 * large model would hold up its first frame.
 */
export function createSearchRecord(facts: SearchedFacts, readText: () => string): ObjectSearchRecord {
  let baseCorpus: string | null = null
  return {
    ...facts,
    get baseCorpus() {
      baseCorpus ??= readText()
      return baseCorpus
    },
    set baseCorpus(text) {
      baseCorpus = text
    },
    componentText: '',
    get corpus() {
      return this.componentText ? `${this.baseCorpus} ${this.componentText}` : this.baseCorpus
    },
  }
}
