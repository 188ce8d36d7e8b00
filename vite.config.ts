/*
 * Builds and serves the page from `src/page`, with the page and the early script as two separate
 * entries and four local plugins working on the sources.
 */
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { earlyScript } from './build/early_script.ts'
import { pageParts } from './build/page_parts.ts'
import { parseWorkerScript } from './build/parse_worker_script.ts'
import { readingCoreFolders } from './build/reading_core_folders.ts'
import build from './package.json' with { type: 'json' }

/**
 * Resolves against this file, not the working directory. A trailing slash survives, so
 * `/src/app.ts` maps into `src/`, not to `srcapp.ts`.
 */
const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))

/**
 * As `dist` lies outside `root`, Vite empties it only because `emptyOutDir` says so.
 */
export default defineConfig({
  root: path('src/page'),
  base: './',
  publicDir: path('src/page/public'),
  resolve: { alias: [{ find: /^\/src\//, replacement: path('src/') }] },
  plugins: [
    pageParts(path('src/page'), build.version),
    parseWorkerScript(path('src/parse_worker')),
    readingCoreFolders(path('src/parse_worker')),
    earlyScript('early_choice'),
  ],
  build: {
    outDir: path('dist'),
    rolldownOptions: { input: [path('src/page/index.html'), path('src/early_choice.ts')] },
    emptyOutDir: true,
    target: 'chrome111',
    chunkSizeWarningLimit: 2000,
    modulePreload: { polyfill: false },
  },
  server: { fs: { allow: [path('.')] } },
})
