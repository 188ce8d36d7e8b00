import type { App } from '../app.ts'
import type { ShellServices } from './services.ts'

export function createShell(_app: App): ShellServices {
  return {}
}
