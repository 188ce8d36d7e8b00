import type { Object3D } from 'three'
import { isFixedOnScreen, type MarkedComponent } from '../base/markup/markup_record.ts'
import { idInModel } from '../base/model/id_in_model.ts'
import type { App } from './app.ts'

/** What was looked for must show: filters that hide it give way. Answers what the user should know about it, if anything. */
export function reveal({ opened, layerTools, display }: App, members: readonly Object3D[]): string {
  const isSeen = () => members.some(opened.isVisibleInModel)
  if (isSeen()) return ''
  display.clearFilters()
  if (isSeen()) return '已清除筛选，以显示该构件'
  if (opened.isHideIsolationActive()) layerTools.setIsolationMode('normal')
  if (isSeen()) return '已取消隔离，以显示该构件'
  return opened.whyHidden(members)
}

/**
 * What an issue or a picture of the screen is about. A tap beside the model, and whatever else ends the selection, leaves what was
 * marked and noted, and that is still about its component.
 */
export function componentInQuestion(app: App): MarkedComponent | null {
  const selected = selectedComponent(app)
  if (selected?.id) return selected
  const { noteComponent } = app.session.field,
    { markupRecords } = app.session.markList
  const marks = markupRecords.filter(isFixedOnScreen)
  // What is drawn beside the marks of a saved issue begins something new.
  const begun = marks.find((markup) => markup.component && !app.markList.isMarkupStored(markup, 'issue'))
  return noteComponent ?? (begun ?? marks.at(-1))?.component ?? selected
}

/**
 * The selection as issues and pictures name it; null without one. Of several components the one that was tapped last is meant, and the
 * name says how many there are.
 */
export function selectedComponent({ session, opened, selection }: App): MarkedComponent | null {
  const { selectionItems, primarySelectedObject, selectedComponentRecord } = session.opened
  const last = selectionItems.length > 1 ? selectionItems.at(-1) : undefined
  const object = last?.root ?? primarySelectedObject
  if (!object) return null
  const record = last?.componentRecord ?? selectedComponentRecord
  return {
    name: selection.nameSelection(),
    id: idInModel(object),
    layer: record?.layerPaths.join(' / ') || opened.objectLayerPath(object),
  }
}

/** Also beside others, or in a group. The answer is good for many components, until the selection changes. */
export function selectedNow({ session }: App): (component: Pick<MarkedComponent, 'id'>) => boolean {
  let ids: Set<string> | undefined
  return ({ id }) => {
    ids ??= new Set(
      session.opened.selectionItems.flatMap(({ root, roots }) => [root, ...roots].map(idInModel)),
    )
    return ids.has(id)
  }
}

/** A stored name without what it says of others that were selected, too. */
export const ownNameOf = (name: string) => name.replace(/ 等 \d+ 个$/, '')
