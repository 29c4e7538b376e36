import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { findChromium } from '../browsers.mjs'
import type { Assets } from './drawing.ts'

const style = `
body { margin: 16px; width: 1200px; font: 9px/1.2 sans-serif; color: #667; background: #f2f4f5 }
h2 { font-size: 14px; margin: 20px 0 8px }
section { display: flex; flex-wrap: wrap; gap: 10px; align-items: flex-end }
figure { margin: 0; min-width: 72px; max-width: 375px; overflow-wrap: anywhere }
img { display: block; margin-bottom: 4px }
/* White pictures need a dark background. */
.dark img { background: #456 }`

/** Shows all pictures in their real size on one page, in a new temporary folder. Returns its path. */
export async function showSheet(root: string, paths: string[], assets: Assets) {
  const pictures = paths.filter((path) => !path.endsWith('.json'))
  const folders = [...new Set(pictures.map((path) => dirname(path)))]
  const figure = (path: string) => {
    const { width } = assets[path] as { width: number }
    const dark = /white|icon_mic\.|content_video/.test(path) ? ' class="dark"' : ''
    return `<figure${dark}><img src="${pathToFileURL(join(root, path))}" width="${width / 2}">${basename(path)}</figure>`
  }
  const sections = folders.map((folder) => {
    const own = pictures.filter((path) => dirname(path) === folder)
    return `<h2>${join('/', folder)}</h2><section>${own.map(figure).join('')}</section>`
  })
  const page = join(await mkdtemp(join(tmpdir(), 'assets-')), 'sheet.html')
  await writeFile(page, `<!doctype html><meta charset="utf-8"><style>${style}</style>${sections.join('')}`)

  const browser = await chromium.launch({ executablePath: findChromium() })
  const tab = await browser.newPage({ viewport: { width: 1232, height: 800 }, deviceScaleFactor: 2 })
  await tab.goto(pathToFileURL(page).href)
  await tab.screenshot({ path: page.replace('.html', '.png'), fullPage: true })
  await browser.close()
  return page
}
