import { createApp } from './app.ts'
import { collectElements } from './page/ui_elements.ts'
import { startUp } from './start_up.ts'

startUp(createApp(collectElements(document)))
