import type { DeviceMemoryFacts, ParserChannelDecision } from '../records.ts'
import { isSourceAllocationError } from './load_errors.ts'

const GIB = 1024 ** 3

/** Files of this size and above need the core with 64-bit memory: 512 MiB. */
const largeFileBytes = GIB / 2
const requiredTotalBytes = 10 * GIB
const wasm64MinimumAvailableMemoryBytes = 5 * GIB

/** A module that declares one 64-bit memory and nothing else. */
const memory64ProbeModule = new Uint8Array([0, 0x61, 0x73, 0x6d, 1, 0, 0, 0, 5, 3, 1, 4, 0])

export function supportsMemory64(): boolean {
  try {
    return WebAssembly.validate(memory64ProbeModule)
  } catch {
    return false
  }
}

/** The host's answer about the phone's memory, as a record or as JSON text. */
function readDeviceMemoryFacts(answer: unknown): DeviceMemoryFacts {
  const facts = (typeof answer === 'string' ? parseRecord(answer) : answer) as Record<string, unknown> | null
  const totalBytes = positiveNumber(facts?.['totalBytes'])
  const availableBytes = positiveNumber(facts?.['availableBytes'])
  return {
    totalBytes,
    availableBytes,
    lowMemory: facts?.['lowMemory'] === true,
    nativeFactsAvailable: totalBytes > 0 && availableBytes > 0,
  }
}

/** Which build of the reading core may parse a file of this size on this device. */
export function decideParserChannel(given: {
  fileBytes: number
  memory64Supported: boolean
  deviceMemoryInfo: unknown
}): ParserChannelDecision {
  if (positiveNumber(given.fileBytes) < largeFileBytes) {
    return { channel: 'wasm32', allowed: true, reason: 'within-wasm32-safety-margin' }
  }
  if (!given.memory64Supported) return { channel: 'blocked', allowed: false, reason: 'memory64-unavailable' }

  const memory = readDeviceMemoryFacts(given.deviceMemoryInfo)
  if (!memory.nativeFactsAvailable)
    return { channel: 'blocked', allowed: false, reason: 'device-memory-unknown' }
  const enoughInstalled = memory.totalBytes >= requiredTotalBytes && !memory.lowMemory
  if (!enoughInstalled || memory.availableBytes < wasm64MinimumAvailableMemoryBytes) {
    return {
      channel: 'blocked',
      allowed: false,
      reason: 'device-memory-insufficient',
      memory,
      requiredAvailableBytes: wasm64MinimumAvailableMemoryBytes,
      retryableAfterModelRelease: enoughInstalled,
    }
  }
  return { channel: 'wasm64', allowed: true, reason: 'memory64-large-model', memory }
}

const refusalTexts: Partial<Record<ParserChannelDecision['reason'], string>> = {
  'memory64-unavailable':
    '该超大模型需要64位WebAssembly解析，但当前系统WebView不支持；请更新系统WebView后重试',
  'device-memory-unknown': '无法安全确认手机可用内存，已停止打开超大模型；请在正式安卓安装版中重试',
  'device-memory-insufficient':
    '这个模型较大，当前可用运行内存不足，已停止加载以避免闪退。请先关闭暂时不用的后台应用，再回来重新选择模型',
}

export function describeParserRefusal(decision: ParserChannelDecision): string {
  return refusalTexts[decision.reason] ?? '当前设备暂不能安全解析该超大模型'
}

/** SHA-256 of the core that retries are made for, the one with 32-bit memory. */
export const wasm32CoreSha256 = '18cb4b663cda1167d510e49c7780808a14f8ea3b609bcf751f5b6062e7692df2'

/**
 * Where the core was when it ran out of memory: the innermost functions of the stack, by number. What called them
 * differs from file to file. The numbers hold for one build of the core; a new build needs new ones.
 */
const exhaustionFunctions: Readonly<Record<string, readonly number[]>> = {
  [wasm32CoreSha256]: [5909, 682, 69],
}

/** True when the reading core itself ran out of memory, which reading in slices may avoid. */
export function isWasmMemoryExhaustion(error: unknown): boolean {
  const { name, code, message, stack, rhinoWasmCoreSha256 } = (error ?? {}) as Error & {
    code?: unknown
    rhinoWasmCoreSha256?: string
  }
  if (name === 'RhinoWasmMemoryAllocationError' && code === 'R3DM_INPUT_ALLOCATION_FAILED') return true
  if (name !== 'RuntimeError' || message !== 'Aborted(). Build with -sASSERTIONS for more info.') return false

  const stackText = String(stack ?? '')
  if (!stackText.includes('at __abort_js ')) return false
  const expected = exhaustionFunctions[rhinoWasmCoreSha256 || wasm32CoreSha256]
  const functions = [...stackText.matchAll(/wasm-function\[(\d+)\]/g)].map((match) => Number(match[1]))
  return expected?.every((number, depth) => functions[depth] === number) ?? false
}

/** True when the phone had no memory left for the model, wherever that showed. */
export function isMemoryShortage(error: unknown): boolean {
  const { name, message } = (error ?? {}) as Partial<Error>
  return (
    isWasmMemoryExhaustion(error) ||
    isSourceAllocationError(error) ||
    // A core that gets no memory to start with tells of the browser's error in its own.
    /RangeError: .*(allocat|out of memory)/i.test(`${name}: ${message}`)
  )
}

function parseRecord(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function positiveNumber(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0
}
