/*
 * Prepares everything bench/main.ts needs and runs it. Vite is imported only after ensurePackages,
 * which may first have to install it.
 */
import { buildSite, ensureChromium, ensurePackages, projectFolder } from './setup.mjs'

ensurePackages()
process.env.CHROMIUM_PATH = ensureChromium()
if (!process.env.TAVIK_SITE) buildSite()
const { runnerImport } = await import('vite')
const { module } = await runnerImport(`${projectFolder}bench/main.ts`, {
  configFile: false,
  logLevel: 'error',
})
await module.main(process.argv.slice(2))
