/*
 * Runs the checks in order: types, lint, unit tests, build, page tests. A failed type or lint step
 * ends the process at once, whereas failed tests only set a flag, so that both test projects run
 * and the totals are printed before the exit code tells the outcome.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildSite, ensureChromium, ensurePackages, packageCommand, run } from './setup.mjs'

ensurePackages()
process.env.CHROMIUM_PATH = ensureChromium()

const step = (title, command, args) => {
  console.log(`\n== ${title}`)
  if (run(packageCommand(command), args)) return
  console.error(`${title}: failed`)
  process.exit(1)
}
step('Types', 'tsc', ['--noEmit'])
step('Lint and format', 'biome', ['check', '--error-on-warnings', '.'])

const reports = mkdtempSync(join(tmpdir(), 'viewer-tests-'))
const counts = { passed: 0, failed: 0, skipped: 0 }
let failed = false

function runTests(project) {
  console.log(`\n== Tests: ${project}`)
  const report = join(reports, `${project}.json`)
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  // The flag follows Vitest's exit status and not the counts, because a run can also fail without
  // a failed test, for example on an unhandled error.
  if (!run(packageCommand('vitest'), ['run', '--project', project, ...reporters])) failed = true
  const result = JSON.parse(readFileSync(report, 'utf8'))
  counts.passed += result.numPassedTests
  counts.failed += result.numFailedTests
  counts.skipped += result.numPendingTests + result.numTodoTests
}

runTests('unit')
console.log('\n== Build')
buildSite()
runTests('page')
rmSync(reports, { recursive: true })

console.log(`\n${counts.passed} passed, ${counts.failed} failed, ${counts.skipped} skipped`)
process.exit(failed ? 1 : 0)
