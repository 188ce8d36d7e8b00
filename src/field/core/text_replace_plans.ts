import type { TextChange } from '../../session_edit/labels/text_replace_host.ts'
import {
  mostListed,
  type Refusal,
  refuseTooMany,
  type SearchedText,
  searchPattern,
  type TextMatch,
  type TextSearch,
} from './text_match.ts'

/** What a replacement would change. Nothing is changed here, and a plan holds all of it or is refused. */

/** In characters, of a text after its replacement. */
const longestText = 16_384

export interface ReplacePlan {
  readonly changes: readonly TextChange[]
  /** Matches whose text becomes another one. */
  readonly changedCount: number
  /** Said once the plan was carried out. */
  readonly notice: string
}

export interface ReplaceAllPlan extends ReplacePlan {
  /** What the user is asked to agree to. */
  readonly preview: string
}

export function planReplaceAll(
  records: readonly SearchedText[],
  search: TextSearch,
  replacement: string,
): ReplaceAllPlan | Refusal {
  const tooMany = refuseTooMany(records)
  if (tooMany) return tooMany
  const pattern = searchPattern(search)
  const changes: TextChange[] = []
  let [matchCount, skippedCount, changedCount] = [0, 0, 0]
  for (const { id, text: beforeText, editable } of records) {
    const matches = beforeText.match(pattern) ?? []
    matchCount += matches.length
    if (!editable) {
      skippedCount += matches.length
      continue
    }
    // Through a function: "$&" in a replacement is text like any other.
    const afterText = beforeText.replace(pattern, () => replacement)
    if (afterText.length > longestText) {
      return { refusal: `替换后文字对象“${id}”将超过 ${longestText} 个字符，已取消本次操作。` }
    }
    if (afterText === beforeText) continue
    changes.push({ id, beforeText, afterText })
    changedCount += matches.filter((match) => match !== replacement).length
  }

  if (matchCount === 0) return { refusal: '没有找到可替换的文字。' }
  if (skippedCount === matchCount) {
    return { refusal: `找到 ${matchCount} 处匹配，但都处于不可编辑或锁定状态。` }
  }
  if (changedCount === 0) return { refusal: '替换内容与当前匹配文字相同，不需要修改。' }
  if (changedCount > mostListed) {
    return {
      refusal: `本次将改动 ${changedCount} 处文字，超过单次安全上限 ${mostListed} 处；请缩小范围分批替换，不会静默漏改。`,
    }
  }
  const preview =
    skippedCount > 0
      ? `将修改 ${changedCount} 处；另有 ${skippedCount} 处锁定或不可编辑文字会明确跳过。`
      : `将修改 ${changedCount} 处文字，涉及 ${changes.length} 个对象。`
  const notice = `已生成 ${changedCount} 处会话内替换计划，涉及 ${changes.length} 个对象；可单步撤销，不会写回原始 3DM。`
  return { changes, changedCount, preview, notice }
}

/** Only the text at the match's place counts; how it was searched for doesn't matter any more. */
export function planReplaceCurrent(
  records: readonly SearchedText[],
  { id, start, matchText }: TextMatch,
  replacement: string,
): ReplacePlan | Refusal {
  const record = records.find((candidate) => candidate.id === id)
  if (!record) return { refusal: '当前匹配对象已不存在，请重新查找。' }
  const { text: beforeText, editable } = record
  if (!beforeText.startsWith(matchText, start)) return { refusal: '文字内容已变化，请重新查找后再替换。' }
  if (!editable) return { refusal: '当前文字对象已锁定或不可编辑。' }
  const afterText = beforeText.slice(0, start) + replacement + beforeText.slice(start + matchText.length)
  if (afterText.length > longestText) {
    return { refusal: `替换后文字将超过 ${longestText} 个字符，已取消本次操作。` }
  }
  if (afterText === beforeText) return { refusal: '替换内容与当前文字相同。' }
  const notice = '已生成 1 处会话内替换计划，可单步撤销；不会写回原始 3DM。'
  return { changes: [{ id, beforeText, afterText }], changedCount: 1, notice }
}

/** Takes a replacement back, unless one of its texts was changed since. */
export function planTextUndo(
  records: readonly SearchedText[],
  replaced: readonly TextChange[],
): ReplacePlan | Refusal {
  const current = new Map(records.map((record) => [record.id, record]))
  const isUntouched = ({ id, afterText }: TextChange) =>
    current.get(id)?.text === afterText && current.get(id)?.editable
  const conflicts = replaced.filter((change) => !isUntouched(change))
  if (conflicts.length > 0) {
    return {
      refusal: `有 ${conflicts.length} 个文字对象在替换后又发生变化、被锁定或已不存在；为避免覆盖新内容，本次不会执行部分撤销。`,
    }
  }
  const changes = replaced.map(({ id, beforeText, afterText }) => ({
    id,
    beforeText: afterText,
    afterText: beforeText,
  }))
  const notice = `已生成 ${changes.length} 个文字对象的单步撤销计划；仍只作用于当前会话。`
  return { changes, changedCount: changes.length, notice }
}
