import type { App } from '../app.ts'
import type { SelectionServices } from './services.ts'

export function createSelection(_app: App): SelectionServices {
  return {}
}
