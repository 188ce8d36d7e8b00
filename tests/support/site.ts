import { createReadStream, existsSync, statSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, normalize } from 'node:path'
import { fileURLToPath } from 'node:url'

const builtSite = fileURLToPath(new URL('../../dist', import.meta.url))

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
}

/** A file as the host app would serve it to the page; a wrong length or a failure can be told apart by its headers. */
export interface HostFile {
  body: Uint8Array
  status?: number
  headers?: Record<string, string>
}

export interface Site {
  address: string
  /** Files that the page may fetch below `host/`, by name. */
  hostFiles: Map<string, HostFile>
  close(): Promise<void>
}

/** Serves the built page from a free port. Set TAVIK_SITE to serve another build. */
export async function serveSite(folder = process.env.TAVIK_SITE ?? builtSite): Promise<Site> {
  if (!existsSync(join(folder, 'index.html')))
    throw new Error(`No built page in ${folder}: run the build first`)
  const hostFiles = new Map<string, HostFile>()
  const server = createServer((request, response) => {
    const path = normalize(decodeURIComponent(new URL(request.url!, 'http://page').pathname))
    if (path.startsWith('/host/')) {
      const file = hostFiles.get(path.slice('/host/'.length))
      const length = { 'Content-Length': String(file?.body.length ?? 0) }
      response.writeHead(file?.status ?? (file ? 200 : 404), { ...length, ...file?.headers })
      response.end(file?.body)
      return
    }
    const file = join(folder, path === '/' ? 'index.html' : path)
    if (!existsSync(file) || !statSync(file).isFile()) {
      response.writeHead(404).end()
      return
    }
    response.writeHead(200, { 'Content-Type': CONTENT_TYPES[extname(file)] ?? 'application/octet-stream' })
    createReadStream(file).pipe(response)
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    hostFiles,
    close: () =>
      new Promise((closed) => {
        server.close(() => closed())
        server.closeAllConnections()
      }),
  }
}
