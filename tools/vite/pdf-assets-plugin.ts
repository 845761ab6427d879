/*
 * Offers three folders of pdfjs-dist to the pages under one path that holds the library's version.
 * The development server streams the files straight from node_modules, while a build emits them as
 * assets with the same relative path.
 */
import { createReadStream, existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const library = fileURLToPath(new URL('../../node_modules/pdfjs-dist/', import.meta.url))
const { version } = JSON.parse(readFileSync(join(library, 'package.json'), 'utf8')) as { version: string }
const FOLDERS = ['cmaps', 'standard_fonts', 'wasm']
const basePath = `pdf-library/${version}/`

/** Puts the PDF library's character maps, fonts and image decoders beside the pages. */
export function pdfAssetsPlugin(): Plugin {
  return {
    name: 'corvane-pdf-assets',
    configureServer(server) {
      server.middlewares.use(`/${basePath}`, (request, response, next) => {
        // The server has already cut the mount path from the URL, so "/cmaps/a.bcmap" splits into
        // "", "cmaps" and "a.bcmap". The host only makes the relative URL parse.
        const [, folder, name] = new URL(request.url ?? '/', 'http://pages').pathname.split('/')
        const file = join(library, folder ?? '', name ?? '')
        if (!FOLDERS.includes(folder ?? '') || !name || !existsSync(file)) return next()
        if (name.endsWith('.js')) response.setHeader('content-type', 'text/javascript')
        if (name.endsWith('.wasm')) response.setHeader('content-type', 'application/wasm')
        createReadStream(file).pipe(response)
      })
    },
    generateBundle() {
      for (const folder of FOLDERS)
        for (const name of readdirSync(join(library, folder)))
          this.emitFile({
            type: 'asset',
            fileName: `${basePath}${folder}/${name}`,
            source: readFileSync(join(library, folder, name)),
          })
    },
  }
}
