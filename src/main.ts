import { createApp } from './app.ts'
import { endEarlyChoice } from './early_choice.ts'
import { collectElements } from './page/ui_elements.ts'
import { startUp } from './start_up.ts'

const app = createApp(collectElements(document))
startUp(app)
if (endEarlyChoice()) app.opening.takeOverChoice()
