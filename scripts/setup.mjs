import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const projectFolder = fileURLToPath(new URL('..', import.meta.url))

/** Runs a command in the project's folder with its output shown; answers whether it succeeded. */
export function run(command, args, options = {}) {
  return spawnSync(command, args, { cwd: projectFolder, stdio: 'inherit', ...options }).status === 0
}

/** Installs the packages when they are missing or the lock file changed since they were installed. */
export function ensurePackages() {
  const stamp = join(projectFolder, 'node_modules', '.installed-lock')
  const lock = readFileSync(join(projectFolder, 'package-lock.json'), 'utf8')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  console.log('Installing the packages …')
  if (!run('npm', ['ci', '--no-audit', '--no-fund'])) process.exit(1)
  writeFileSync(stamp, lock)
}

/** The path of a Chromium-like browser, from CHROMIUM_PATH or the PATH; none when there is none. */
function findChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome']
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find((path) => existsSync(path))
}

/** Finds the browser for the page tests; installs it where this user may do so, else says what to install. */
export function ensureChromium() {
  const found = findChromium()
  if (found) return found
  const mayInstall = process.getuid?.() === 0 && spawnSync('which', ['apt-get']).status === 0
  if (mayInstall) {
    console.log('Installing Chromium …')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    run('apt-get', ['update', '-qq'], { env })
    run('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-noto-cjk'], {
      env,
      stdio: ['ignore', 'ignore', 'inherit'],
    })
  }
  const installed = findChromium()
  if (!installed) {
    console.error('The page tests need Chromium. Install it, or set CHROMIUM_PATH to the browser to use.')
    process.exit(1)
  }
  return installed
}

/** The path of a command of an installed package. */
export function packageCommand(name) {
  return join(projectFolder, 'node_modules', '.bin', name)
}

export function buildSite() {
  execFileSync(packageCommand('vite'), ['build', '--logLevel', 'warn'], {
    cwd: projectFolder,
    stdio: 'inherit',
  })
}
