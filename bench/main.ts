import { findHeldModels } from './closed_model.ts'
import { measureCommands } from './commands.ts'
import { compare } from './compare.ts'
import { measureFacade } from './facade.ts'
import { measureFreeTaps } from './free_taps.ts'
import { measureGrowth } from './growth.ts'
import { measureLargeFile } from './large_file.ts'
import { measureLayers } from './layers.ts'
import { measureKnownSizes } from './measuring/trial.ts'
import { measureModelChange } from './model_change.ts'
import { measureNumbers } from './numbers/trial.ts'
import { measureObjects } from './objects.ts'
import { measureSnapping } from './snapping.ts'
import { measureStartup } from './startup.ts'
import { measureUnits } from './units.ts'

/**
 * Every measurement by name; `npm run bench -- facade` runs only those named. Some can be told to do a part of their work, as in
 * `npm run bench -- measuring:plan`. `npm run bench -- compare COMMIT` runs some beside an earlier build.
 */
const MEASUREMENTS: Record<string, (part: string) => Promise<Record<string, string>>> = {
  startup: measureStartup,
  facade: measureFacade,
  commands: measureCommands,
  units: measureUnits,
  layers: measureLayers,
  growth: measureGrowth,
  objects: measureObjects,
  snapping: measureSnapping,
  measuring: measureKnownSizes,
  numbers: measureNumbers,
  'free-taps': measureFreeTaps,
  'model change': measureModelChange,
  'large file': measureLargeFile,
  'closed model': findHeldModels,
}

export async function main(names: readonly string[]) {
  if (names[0] === 'compare') return compare(names.slice(1))
  for (const named of names.length > 0 ? names : Object.keys(MEASUREMENTS)) {
    const [name, part = ''] = named.split(':') as [string, string?]
    const measure = MEASUREMENTS[name]
    if (!measure)
      throw new Error(`No measurement "${name}"; there are: ${Object.keys(MEASUREMENTS).join(', ')}`)
    console.log(`\n${named}`)
    const figures = await measure(part)
    const width = Math.max(...Object.keys(figures).map((title) => title.length))
    for (const [title, figure] of Object.entries(figures)) console.log(`  ${title.padEnd(width)}  ${figure}`)
  }
}
