import { createApp } from './app.ts'
import { endEarlyChoice } from './early_choice.ts'
import { collectElements } from './page/ui_elements.ts'
import { startUp } from './start_up.ts'

// First of all: where the program can't start, nobody would open what is chosen.
const isChoosing = endEarlyChoice()
const app = createApp(collectElements(document))
startUp(app)
if (isChoosing) app.opening.takeOverChoice()
