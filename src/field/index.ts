import type { App } from '../app.ts'
import type { FieldServices } from './services.ts'

export function createField(_app: App): FieldServices {
  return {}
}
