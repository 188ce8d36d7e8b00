import { createApp } from './app.ts'
import { collectElements } from './shell/elements.ts'
import { startUp } from './start_up.ts'

startUp(createApp(collectElements(document)))
