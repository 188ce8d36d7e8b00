import type { App } from '../app.ts'
import type { NavigationServices } from './services.ts'

export function createNavigation(_app: App): NavigationServices {
  return {}
}
