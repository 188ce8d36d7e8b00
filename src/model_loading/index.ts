import type { App } from '../app.ts'
import type { ModelLoadingServices } from './services.ts'
import { unbuiltServices } from './stubs.ts'

export function createModelLoading(_app: App): ModelLoadingServices {
  return {
    ...unbuiltServices,
  }
}
