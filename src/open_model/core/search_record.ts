import { type Box3, type Object3D, Vector3 } from 'three'
import type { ObjectSearchRecord } from '../../base/model/object_search_record.ts'

/** What is said of an object. */
export interface RecordTexts {
  nameOf(object: Object3D): string
  layerNameOf(object: Object3D): string
  searchTextOf(object: Object3D): string
}

/**
 * The record of one object for search and filters. Its texts are put together when somebody asks: those of a large model would
 * hold up its first frame.
 */
export function createSearchRecord(
  object: Object3D,
  type: string,
  box: Box3,
  texts: RecordTexts,
): ObjectSearchRecord {
  return new SearchRecord(object, type, box, texts)
}

class SearchRecord implements ObjectSearchRecord {
  readonly object: Object3D
  readonly type: string
  box: Box3
  componentText = ''
  private searchText: string | null = null
  private readonly texts: RecordTexts

  constructor(object: Object3D, type: string, box: Box3, texts: RecordTexts) {
    this.object = object
    this.type = type
    this.box = box
    this.texts = texts
  }

  get name(): string {
    return this.texts.nameOf(this.object)
  }

  get layerName(): string {
    return this.texts.layerNameOf(this.object)
  }

  get baseCorpus(): string {
    this.searchText ??= this.texts.searchTextOf(this.object)
    return this.searchText
  }

  set baseCorpus(text) {
    this.searchText = text
  }

  get center(): Vector3 {
    return this.box.getCenter(new Vector3())
  }

  get corpus(): string {
    return this.componentText ? `${this.baseCorpus} ${this.componentText}` : this.baseCorpus
  }
}
