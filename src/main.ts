import { createApp } from './app.ts'
import { collectElements } from './shell/elements.ts'

createApp(collectElements(document))
