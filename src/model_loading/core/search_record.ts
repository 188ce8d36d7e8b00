import { type Box3, type Object3D, Vector3 } from 'three'
import type { ObjectSearchRecord } from '../records.ts'

type SearchedFacts = Omit<ObjectSearchRecord, 'baseCorpus' | 'center' | 'componentText' | 'corpus'>

/**
 * The record of one object for search and filters. Its text is put together when something is first searched: the texts of a
 * large model would hold up its first frame.
 */
export function createSearchRecord(
  facts: SearchedFacts,
  readText: (object: Object3D) => string,
): ObjectSearchRecord {
  return new SearchRecord(facts, readText)
}

class SearchRecord implements ObjectSearchRecord {
  readonly object: Object3D
  name: string
  layerName: string
  type: string
  box: Box3
  componentText = ''
  private text: string | null = null
  private readonly readText: (object: Object3D) => string

  constructor({ object, name, layerName, type, box }: SearchedFacts, readText: SearchRecord['readText']) {
    this.object = object
    this.name = name
    this.layerName = layerName
    this.type = type
    this.box = box
    this.readText = readText
  }

  get baseCorpus(): string {
    this.text ??= this.readText(this.object)
    return this.text
  }

  set baseCorpus(text) {
    this.text = text
  }

  get center(): Vector3 {
    return this.box.getCenter(new Vector3())
  }

  get corpus(): string {
    return this.componentText ? `${this.baseCorpus} ${this.componentText}` : this.baseCorpus
  }
}
