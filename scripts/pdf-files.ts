import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

const PACKAGE = 'node_modules/pdfjs-dist'

/** What only some PDF files need: characters of Asian fonts, symbols, formats of scans, and colours. */
const needed = /^cmaps|Foxit(Symbol|Dingbats)|_FOXIT$|jbig2|openjpeg|qcms/i

/** Adds the files that pdfjs-dist loads by their names to the build, in the folder `pdf`. */
export const pdfFiles = (): Plugin => ({
  name: 'pdf-files',
  generateBundle() {
    for (const folder of ['cmaps', 'standard_fonts', 'wasm'])
      for (const name of readdirSync(`${PACKAGE}/${folder}`)) {
        const path = `${folder}/${name}`
        if (!needed.test(path)) continue
        this.emitFile({ type: 'asset', fileName: `pdf/${path}`, source: readFileSync(`${PACKAGE}/${path}`) })
      }
  },
})
