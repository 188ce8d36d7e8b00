/*
 * Builds the site and serves it with Vite's preview, also to other devices.
 */
import { buildSite, ensurePackages, packageCommand, run } from './setup.mjs'

ensurePackages()
buildSite()
run(packageCommand('vite'), ['preview', '--host', ...process.argv.slice(2)])
