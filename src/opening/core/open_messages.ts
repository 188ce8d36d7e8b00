import { isForUsers } from '../../base/host/host_call.ts'
import type { DecodeStatistics, LoadWarning } from '../../base/model/decoded_document.ts'
import type { ModelSizeTier } from '../../open_model/records.ts'
import type { ModelLoadTask } from '../records.ts'
import { isMemoryShortage } from './parser_policy.ts'

// The texts of the open flow.

const kilobyte = 1024
const megabyte = 1024 * kilobyte

export function formatByteSize(bytes: number): string {
  return bytes < megabyte
    ? `${Math.max(1, Math.round(bytes / kilobyte))} KB`
    : `${(bytes / megabyte).toFixed(1)} MB`
}

const grouped = new Intl.NumberFormat('zh-CN')

/** What the loading screen adds to the file's size. */
export function describeLoadingSuffix(task: Pick<ModelLoadTask, 'parserDecision' | 'filePolicy'>): string {
  if (task.parserDecision?.channel === 'wasm64') return ' · 64位超大文件解析'
  return task.filePolicy.tier === 'extreme' ? ' · 大文件性能解析' : ''
}

export function describeParseProgress(processed: number, total: number, wide: boolean): string {
  const counts = `${grouped.format(processed)} / ${grouped.format(total)}`
  return `${wide ? '64位' : ''}分批安全解析：已处理 ${counts} 个源对象`
}

const shortestAskedWaitSeconds = 45

/** Asks whether to go on waiting for a parse. */
export function describeParseWait(given: {
  fileName?: string
  fileBytes: number
  elapsedMs: number
}): string {
  const size = given.fileBytes > 0 ? formatByteSize(given.fileBytes) : '大小未知'
  const seconds = Math.max(shortestAskedWaitSeconds, Math.floor(given.elapsedMs / 1000))
  return `${given.fileName || '当前3DM模型'}（${size}）已解析 ${seconds} 秒。大模型仍在同一解析任务中继续处理，是否继续等待？`
}

export function describeParseFailure(error: unknown, tier: ModelSizeTier): string {
  const { message, error: inner } = (error ?? {}) as { message?: unknown; error?: { message?: unknown } }
  const text = String(message || inner?.message || (typeof error === 'string' ? error : ''))
  if (isForUsers(text)) return text
  if (tier === 'extreme') return '超大模型解析线程异常退出，通常是手机可用内存不足；请关闭后台应用后重试'
  return isMemoryShortage(error)
    ? '手机可用内存不足，模型未能打开；请关闭后台应用后重试'
    : '3DM解析线程异常退出，请确认文件完整后重试'
}

const warningHints: readonly { types: readonly LoadWarning['type'][]; text: string }[] = [
  { types: ['missing mesh'], text: '部分对象缺少显示网格，请在 Rhino 中生成显示网格后另存文件' },
  { types: ['damaged geometry'], text: '部分对象的坐标已损坏' },
  { types: ['page space'], text: '图纸布局中的对象未显示' },
  { types: ['linked block'], text: '链接图块的内容在其他文件中' },
  { types: ['missing resource'], text: '部分贴图未嵌入文件' },
  { types: ['not implemented', 'no conversion'], text: '部分对象或外观暂不支持转换' },
  { types: ['instance definition'], text: '部分块引用无法完整还原' },
  { types: ['placed objects'], text: '图块中的对象太多，手机内存放不下全部' },
]

/** What alone keeps the objects of a file from being seen. */
export type HiddenBy = 'objects' | 'layers' | 'annotations'

const emptyViewHints: Record<HiddenBy | 'nothing', string> = {
  objects: '物件全部是隐藏的，请点“选物”中的“显示物件”',
  layers: '图层全部是关闭的，请点“图层”中的“全部显示”',
  annotations: '物件全部是文字与注解，显示已关闭，长按视图标题可打开“文字与注解”',
  nothing: '文件已读取，但没有可显示的模型对象',
}

/** Why parts of a model may be missing on the screen; empty when nothing is to be said. */
export function describeLoadWarnings(
  warnings: readonly LoadWarning[],
  displayCount: number,
  isDamaged = false,
  hiddenBy: HiddenBy | null = null,
): string {
  const found = new Set(warnings.map(({ type }) => type))
  const lines = warningHints
    .filter(({ types }) => types.some((type) => found.has(type)))
    .map(({ text }) => text)
  if (warnings.length > 0 && lines.length === 0) lines.push('解析器报告了显示兼容性问题')
  if (isDamaged) lines.unshift('文件已损坏，请重新获取文件')
  if (displayCount === 0 || hiddenBy) lines.unshift(emptyViewHints[hiddenBy ?? 'nothing'])
  return lines.length > 0 ? `显示提示：${lines.join('；')}。原3DM文件未改写。` : ''
}

/** Why an object of the file is not shown, in the words of the closing toast. */
const missingReasons: Partial<Record<LoadWarning['type'], string>> = {
  'not implemented': '类型暂不支持',
  'damaged geometry': '坐标已损坏',
  'page space': '在图纸布局中',
  'linked block': '链接自其他文件',
  'missing mesh': '无法生成网格',
  'instance definition': '图块不完整',
  'placed objects': '图块中的对象太多，超出手机内存',
}

export type MissingObjects = ReadonlyMap<string, number>

/** How many objects of the file are missing on the screen, by reason. The first warning about an object names it. */
export function countMissingObjects(
  warnings: readonly LoadWarning[],
  unknownObjects: number,
): MissingObjects {
  const reasons = new Map<string, string>()
  for (const { type, guid, faceIndex } of warnings) {
    const reason = missingReasons[type]
    // An object with a face that failed is shown without it.
    if (reason && guid && faceIndex === undefined && !reasons.has(guid)) reasons.set(guid, reason)
  }
  const counts = new Map<string, number>()
  const add = (reason: string, count: number) => counts.set(reason, (counts.get(reason) ?? 0) + count)
  for (const reason of reasons.values()) add(reason, 1)
  if (unknownObjects > 0) add('类型暂不支持', unknownObjects)
  return counts
}

const totalOf = (missing: MissingObjects) => [...missing.values()].reduce((sum, count) => sum + count, 0)

function describeMissingObjects(missing: MissingObjects): string {
  const reasons = [...missing].map(([reason, count]) =>
    missing.size > 1 ? `${reason} ${grouped.format(count)} 个` : reason,
  )
  return `有 ${grouped.format(totalOf(missing))} 个对象未显示（${reasons.join('，')}）`
}

/** What of a file is not shown; mostly left out to keep the phone's memory free. */
export interface LeftOutCounts {
  points: number
  keptPoints: number
  /** Not left out to save memory: the file is damaged there. */
  isDamaged: boolean
  /** 0 when nobody can tell. */
  lostObjects: number
}

export function countLeftOut(stats: DecodeStatistics): LeftOutCounts {
  return {
    points: stats.skippedPointCloudPoints,
    keptPoints: stats.retainedPointCloudPoints,
    isDamaged: stats.isDamaged,
    lostObjects: stats.lostObjects,
  }
}

/** The facts of a model that has just been opened. */
export interface OpenedModelFacts {
  readonly fileBytes: number
  readonly tier: ModelSizeTier
  /** This and the next four: of what the file shows. */
  readonly displayCount: number
  readonly surfaceCount: number
  readonly meshCount: number
  readonly curveCount: number
  readonly annotationCount: number
  /** Curves that the file draws with gaps. */
  readonly dashedCount: number
  /** Null when something is shown, or there is nothing to show. */
  readonly hiddenBy: HiddenBy | null
  /** How many objects lie on layers that the file has switched off. */
  readonly onHiddenLayers: number
  /** Of these: surfaces and meshes. */
  readonly surfacesOnHiddenLayers: number
  readonly leftOut: LeftOutCounts
  readonly missingObjects: MissingObjects
  /** Dimensions whose place was corrected while reading. */
  readonly repairedDimensions: number
  /** Point clouds draw only a part of their points. */
  readonly pointsThinned: boolean
}

export function openedStatusLine(facts: OpenedModelFacts, seconds: number): string {
  const { leftOut, missingObjects, repairedDimensions } = facts
  // A narrow phone shows only the beginning.
  return [
    leftOut.isDamaged &&
      (leftOut.lostObjects > 0 ? `文件损坏，缺少 ${grouped.format(leftOut.lostObjects)} 个对象` : '文件损坏'),
    missingObjects.size > 0 && `${grouped.format(totalOf(missingObjects))} 个对象未显示`,
    formatByteSize(facts.fileBytes),
    `${facts.displayCount} 个显示对象`,
    `${seconds.toFixed(1)} 秒`,
    facts.tier !== 'normal' && '大模型优化',
    leftOut.points > 0 && `点云保留 ${grouped.format(leftOut.keptPoints)} 点`,
    repairedDimensions > 0 && `已逐项修复异常尺寸 ${grouped.format(repairedDimensions)} 项`,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** Begins with "；": it follows what else is to be said. */
export function describeFailedFiles(names: readonly string[]): string {
  return names.length > 0 ? `；${names.map((name) => `“${name}”`).join('、')}未能打开` : ''
}

function describeContent(facts: OpenedModelFacts): string {
  const { displayCount, surfaceCount, meshCount, curveCount, annotationCount } = facts
  if (surfaceCount + meshCount + annotationCount === 0) return `${displayCount} 个显示对象`
  const isDrawing = curveCount > surfaceCount + meshCount
  const kinds: [number, string][] = [
    ...(isDrawing ? [[curveCount, '条曲线'] as [number, string]] : []),
    [surfaceCount, '个曲面对象'],
    [meshCount, '个网格对象'],
    [annotationCount, '个逻辑注解'],
  ]
  return kinds
    .filter(([count]) => count > 0 || !isDrawing)
    .map(([count, kind]) => `${count} ${kind}`)
    .join('，')
}

/** `failedFiles` are those that failed just before. */
export function openedSummary(
  facts: OpenedModelFacts,
  failedFiles: readonly string[] = [],
): { text: string; durationMs: number } {
  const { leftOut, missingObjects, repairedDimensions, dashedCount } = facts
  const isMostHidden = facts.displayCount > 0 && facts.onHiddenLayers > facts.displayCount
  const areSurfacesHidden =
    facts.displayCount > 0 && facts.surfacesOnHiddenLayers > 0 && facts.surfaceCount + facts.meshCount === 0
  let text = `已打开：${describeContent(facts)}`
  if (isMostHidden) {
    text += `；另有 ${grouped.format(facts.onHiddenLayers)} 个对象的图层是关闭的，可在“图层”中打开`
  } else if (areSurfacesHidden) {
    text += `；${grouped.format(facts.surfacesOnHiddenLayers)} 个曲面和网格的图层是关闭的，可在“图层”中打开`
  }
  if (facts.tier !== 'normal') {
    text += `；已启用大模型优化${facts.pointsThinned || leftOut.points > 0 ? '与点云抽样' : ''}`
  }
  if (leftOut.points > 0) {
    text += `；超大点云已均匀保留首尾共 ${grouped.format(leftOut.keptPoints)} 点（省略 ${grouped.format(leftOut.points)} 点）`
  }
  if (repairedDimensions > 0) {
    text += `；已逐项修复 ${repairedDimensions} 项游离尺寸，其余有效标注线保持显示`
  }
  if (dashedCount > 0) text += `；${grouped.format(dashedCount)} 条虚线显示为实线`
  if (missingObjects.size > 0) text += `；${describeMissingObjects(missingObjects)}`
  if (leftOut.isDamaged) {
    const lost =
      leftOut.lostObjects > 0 ? `有 ${grouped.format(leftOut.lostObjects)} 个对象无法读取` : '可能缺少内容'
    text += `；文件已损坏，${lost}，请重新获取文件`
  }
  text += describeFailedFiles(failedFiles)
  const worthReading =
    isMostHidden ||
    areSurfacesHidden ||
    failedFiles.length > 0 ||
    leftOut.points > 0 ||
    leftOut.isDamaged ||
    missingObjects.size > 0 ||
    dashedCount > 0 ||
    repairedDimensions > 0
  return { text, durationMs: worthReading ? 9000 : 4200 }
}

/** Another version of the file has what this one may take over. */
export function offerHint(issues: number, snapshots: number): string {
  const offers = [
    ...(issues > 0 ? [`${issues} 条现场问题（在“现场”）`] : []),
    ...(snapshots > 0 ? [`${snapshots} 个查看快照（在“视图”）`] : []),
  ]
  return offers.length > 0 ? `；另一版本有 ${offers.join('、')}，可带入` : ''
}
