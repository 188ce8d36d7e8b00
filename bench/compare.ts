/*
 * Compares the built page of a given commit with the present one by running the same measurements
 * on both, round by round. `compare` sets the present build aside, builds the commit in a
 * temporary folder, and then points the measurements at one or the other through TAVIK_SITE. The
 * two results of a round stay together, so that `print` can take ratios within each round before
 * it looks for their median.
 */
import { spawn } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { measureCommands } from './commands.ts'
import { measureFacade } from './facade.ts'
import { median } from './figures.ts'
import { measureStartup } from './startup.ts'
import { measureUnits } from './units.ts'

const project = fileURLToPath(new URL('..', import.meta.url))

type Figures = Record<string, string>

const COMPARED: Record<string, () => Promise<Figures>> = {
  facade: measureFacade,
  units: measureUnits,
  commands: measureCommands,
  startup: measureStartup,
}

const usualRounds = 5

/** `compare COMMIT`, with the names of some measurements and the number of rounds behind it if wanted. */
export async function compare([commit, ...wishes]: readonly string[]) {
  // Names and rounds may come in any order: a wish that `Number` turns into anything but 0 or NaN
  // is the number of rounds. "0" counts as a name and is refused below.
  const names = wishes.filter((wish) => !Number(wish))
  const rounds = Number(wishes.find(Number) ?? usualRounds)
  if (!commit || names.some((name) => !(name in COMPARED)))
    throw new Error(`Say: compare COMMIT [${Object.keys(COMPARED).join('] [')}] [rounds]`)

  const folder = mkdtempSync(join(tmpdir(), 'viewer-compare-'))
  // Signals would end the process without its exit handlers, so the next line turns them into an
  // ordinary exit. The removal has to be synchronous, as nothing asynchronous is finished after
  // that.
  process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 9 }))
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => process.exit(1))

  // Whoever waits may go on with the work, and build anew.
  const now = join(folder, 'now')
  // TAVIK_SITE has to be read here, before the rounds below overwrite it.
  cpSync(process.env.TAVIK_SITE ?? join(project, 'dist'), now, { recursive: true })
  const before = await buildCommit(commit, join(folder, 'before'))

  for (const name of names.length > 0 ? names : Object.keys(COMPARED)) {
    const runs: { before: Figures; now: Figures }[] = []
    for (let round = 1; round <= rounds; round++) {
      console.log(`${name}: round ${round} of ${rounds}`)
      const measure = (site: string) => {
        process.env.TAVIK_SITE = site
        return COMPARED[name]!()
      }
      // Neither of them is always the first.
      const first = await measure(round % 2 ? before : now)
      const second = await measure(round % 2 ? now : before)
      // Whichever ran first, its figures are stored under its own name.
      runs.push(round % 2 ? { before: first, now: second } : { before: second, now: first })
    }
    print(name, commit, runs)
  }
}

/** The built page of a commit, made in `folder` with the packages that it asks for. */
async function buildCommit(commit: string, folder: string): Promise<string> {
  mkdirSync(folder)
  const archive = `${folder}.tar`
  // `^{commit}` follows a tag to its commit and makes git fail for anything that leads to none. An
  // archive leaves the project's working tree as it is.
  await run('git', ['archive', '--output', archive, `${commit}^{commit}`], project)
  await run('tar', ['-xf', archive], folder)
  const lockOf = (place: string) => readFileSync(join(place, 'package-lock.json'), 'utf8')
  // Equal lock files ask for the same packages, so those of the project are linked instead of
  // installed again.
  if (lockOf(folder) === lockOf(project))
    symlinkSync(join(project, 'node_modules'), join(folder, 'node_modules'))
  else await run('npm', ['ci', '--no-audit', '--no-fund'], folder)
  await run(join(folder, 'node_modules/.bin/vite'), ['build', '--logLevel', 'warn'], folder)
  return join(folder, 'dist')
}

/** Unlike a call that waits, this one can be interrupted. */
function run(command: string, args: readonly string[], cwd: string) {
  return new Promise<void>((done, fail) => {
    const child = spawn(command, args, { cwd, stdio: ['ignore', 'ignore', 'inherit'] })
    const end = () => child.kill('SIGKILL')
    // Before its folder goes, else it writes there still.
    process.prependOnceListener('exit', end)
    child.on('error', fail)
    // The code is null if a signal ended the child, which counts as failed too.
    child.on('exit', (code) => {
      process.off('exit', end)
      if (code === 0) done()
      else fail(new Error(`${command} ${args[0]} failed`))
    })
  })
}

/**
 * One decimal below 100 and none from there on: 12.34 becomes 12.3, and 250.6 becomes 251.
 */
const rounded = (value: number) => (value < 100 ? Number(value.toFixed(1)) : Math.round(value))

/** Each figure begins with the number that counts. */
function print(name: string, commit: string, runs: readonly { before: Figures; now: Figures }[]) {
  // The titles of the first present run make the rows, so each of them is expected in the runs of
  // both sides.
  const rows = Object.keys(runs[0]!.now).map((title) => {
    const before = runs.map((run) => Number.parseFloat(run.before[title]!))
    const now = runs.map((run) => Number.parseFloat(run.now[title]!))
    // Equal values count as 1, which also keeps 0 / 0 from giving NaN. With 100 before in three
    // rounds and 90, 110 and 95 now, the sorted ratios are 0.90, 0.95 and 1.10: the median is
    // 0.95, the range 0.90 to 1.10.
    const ratios = now
      .map((value, round) => (value === before[round] ? 1 : value / before[round]!))
      .sort((a, b) => a - b)
    // The word right after the leading number: "120 ms, …" gives "ms". Where a sign such as ×
    // follows, there is no unit.
    const unit = /^[\d.]+ ([a-z]+)/i.exec(runs[0]!.now[title]!)?.[1] ?? ''
    return [
      title,
      `${rounded(median(before))} → ${rounded(median(now))} ${unit}`,
      median(ratios).toFixed(2),
      `${ratios[0]!.toFixed(2)} to ${ratios.at(-1)!.toFixed(2)}`,
    ]
  })
  const table = [[name, `${commit} → now`, 'ratio', 'in the rounds'], ...rows]
  const widths = table[0]!.map((_, column) => Math.max(...table.map((row) => row[column]!.length)))
  for (const row of table)
    console.log(`  ${row.map((cell, column) => cell.padEnd(widths[column]!)).join('  ')}`)
}
