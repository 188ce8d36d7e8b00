import type { App } from '../app.ts'
import type { SessionEditServices } from './services.ts'

export function createSessionEdit(_app: App): SessionEditServices {
  return {}
}
