import type { App } from '../app.ts'
import type { ModelLoadingServices } from './services.ts'

export function createModelLoading(_app: App): ModelLoadingServices {
  return {}
}
