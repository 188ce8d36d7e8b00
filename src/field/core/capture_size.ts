import { fitCaptureSize } from './fit_capture_size.ts'

/** How large a high-resolution capture may be on this phone. Sizes in pixels. */

const longestEdge = 10_000
const longestTileEdge = 2048
const shortestEdge = 64
const megapixel = 1_000_000

const mostPixels = 24 * megapixel
const mostPixelsOfSmallMemory = 8 * megapixel
/** In gigabytes, as the web view tells it. */
const smallMemory = 4
const mostTransparentPixels = 8 * megapixel
const mostTransparentPresetPixels = 2 * megapixel

export interface DeviceFacts {
  /** Of renderbuffers, textures, and viewports along both sides; not finite once the graphics context is lost. */
  readonly graphicsLimits: readonly number[]
  /** In gigabytes; 0 when the web view doesn't say. */
  readonly memory: number
}

interface CaptureLimits {
  readonly tileEdge: number
  readonly pixels: number
}

function captureLimits({ graphicsLimits, memory }: DeviceFacts, transparent: boolean): CaptureLimits | null {
  if (!graphicsLimits.every((limit) => limit >= 1 && Number.isFinite(limit))) return null
  const pixels = memory > 0 && memory <= smallMemory ? mostPixelsOfSmallMemory : mostPixels
  return {
    tileEdge: Math.max(shortestEdge, Math.floor(Math.min(longestTileEdge, ...graphicsLimits))),
    pixels: transparent ? Math.min(mostTransparentPixels, pixels) : pixels,
  }
}

export interface WantedSize {
  /** Numbers, or what was typed for them. */
  readonly width: number | string
  readonly height: number | string
  readonly multiplier: number | string
  readonly transparent: boolean
}

export type CaptureSizeCheck =
  | {
      readonly ok: true
      readonly width: number
      readonly height: number
      /** The picture is drawn in pieces of at most this side. */
      readonly tileEdge: number
    }
  /** The reason is for the user. */
  | { readonly ok: false; readonly reason: string }

export function validateCaptureSize(wanted: WantedSize, device: DeviceFacts): CaptureSizeCheck {
  const limits = captureLimits(device, wanted.transparent)
  if (!limits) return { ok: false, reason: '无法读取当前设备的截图能力' }
  const [width, height, multiplier] = [wanted.width, wanted.height, wanted.multiplier].map(Number) as [
    number,
    number,
    number,
  ]
  const usable = isSide(width) && isSide(height) && multiplier >= 0.25 && multiplier <= 8
  if (!usable) return { ok: false, reason: '宽高请输入至少64的整数；缩放比范围0.25–8' }
  const size = { width: Math.round(width * multiplier), height: Math.round(height * multiplier) }
  const fits =
    Math.min(size.width, size.height) >= shortestEdge &&
    Math.max(size.width, size.height) <= longestEdge &&
    size.width * size.height <= limits.pixels
  if (fits) return { ok: true, ...size, tileEdge: limits.tileEdge }
  const kind = wanted.transparent ? '透明PNG' : '截图'
  const most = `长边${longestEdge}px、${limits.pixels / megapixel}百万像素`
  return { ok: false, reason: `${kind}超出安全上限：${most}` }
}

const isSide = (length: number) => Number.isSafeInteger(length) && length >= shortestEdge

/** The size that a preset proposes for a view; null on a device that can't capture. */
export function presetCaptureSize(
  view: { readonly width: number; readonly height: number },
  targetLongEdge: number,
  device: DeviceFacts,
  transparent: boolean,
): { readonly width: number; readonly height: number } | null {
  const limits = captureLimits(device, transparent)
  const fitted =
    limits &&
    fitCaptureSize({
      ...view,
      maxRenderbufferSize: longestEdge,
      longEdgeLimit: longestEdge,
      targetLongEdge,
      maxPixels: transparent ? mostTransparentPresetPixels : limits.pixels,
    })
  return fitted?.ok ? fitted : null
}

const previewEdge = 384
const mostPreviewPixels = 150_000

/** The same picture, small; null when it is too narrow to be made small. */
export function capturePreviewSize(
  width: number,
  height: number,
): { readonly width: number; readonly height: number } | null {
  const [short, long] = [Math.min(width, height), Math.max(width, height)]
  const scale = Math.max(shortestEdge / short, Math.min(1, previewEdge / long))
  const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
  const fits =
    Math.max(size.width, size.height) <= previewEdge && size.width * size.height <= mostPreviewPixels
  return fits ? size : null
}

/** The side that goes with a typed one where the aspect (width by height) is kept; null when the typed one is no side. */
export function otherSideForAspect(
  typed: string | number,
  aspect: number,
  edited: 'width' | 'height',
): number | null {
  const side = Number(typed)
  const other = Math.round(edited === 'width' ? side / aspect : side * aspect)
  return isSide(side) && aspect > 0 && Number.isSafeInteger(other) && other >= 1 ? other : null
}
