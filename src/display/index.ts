import type { App } from '../app.ts'
import type { DisplayServices } from './services.ts'

export function createDisplay(_app: App): DisplayServices {
  return {}
}
