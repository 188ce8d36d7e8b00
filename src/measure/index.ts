import type { App } from '../app.ts'
import type { MeasureServices } from './services.ts'

export function createMeasure(_app: App): MeasureServices {
  return {}
}
