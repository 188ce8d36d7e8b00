import { createApp } from './app.ts'
import { endEarlyTaps } from './early_taps.ts'
import { collectElements } from './page/ui_elements.ts'
import { startUp } from './start_up.ts'

// First of all: where the program can't start, nobody would open what is chosen.
const { isChoosing, tapped } = endEarlyTaps()
const app = createApp(collectElements(document))
startUp(app)
if (isChoosing) app.opening.takeOverChoice()
else tapped?.click()
