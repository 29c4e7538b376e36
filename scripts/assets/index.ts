// Renders the pictures of public/static from the sources beside this file.
// npm run assets [-- PART-OF-A-PATH ...] [--sheet]
import { Resvg } from '@resvg/resvg-js'
import { mkdir, readdir, stat, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import sharp from 'sharp'
import type { AnimatedPicture, Assets, Picture } from './drawing.ts'
import { showSheet } from './sheet.ts'

const sources = import.meta.dirname
const target = join(sources, '../../public/static')

/**
 * Collects all sources before anything is written, so a path made twice stops the run with
 * public/static untouched.
 */
const assets = await loadAssets()
const args = process.argv.slice(2)
const filters = args.filter((arg) => !arg.startsWith('--'))
/**
 * Without a filter everything is made; with several, a path needs to contain just one of them.
 */
const chosen = Object.keys(assets).filter(
  (path) => !filters.length || filters.some((part) => path.includes(part)),
)

await Promise.all(chosen.map(async (path) => write(path, await make(assets[path]!))))
/**
 * Listed only after all writes have ended. It covers the whole folder, so the total also counts
 * files that a filtered run did not make.
 */
const files = await listFiles(target)
const sizes = await Promise.all(files.map(async (path) => (await stat(join(target, path))).size))
const total = Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1024)
console.log(`${chosen.length} of ${files.length} files made, ${total} KB in all`)

if (args.includes('--sheet')) console.log(`Contact sheet: ${await showSheet(target, chosen.sort(), assets)}`)

/**
 * Compares with all assets, not just the chosen ones, so a filter causes no false reports. The
 * files are left in place; the exit code lets a calling script notice them.
 */
const filesWithoutSource = files.filter((path) => !(path in assets))
if (filesWithoutSource.length) {
  console.error(`No source makes these files of public/static:\n${filesWithoutSource.join('\n')}`)
  process.exitCode = 1
}

async function loadAssets() {
  const all: Assets = {}
  // Takes icons.ts, icons-tabs.ts and the scenes folder, but not icon-styles.ts, which lacks the
  // s. Every export of a matching file is read as a map of assets, so helpers there must stay
  // unexported.
  const files = (await listFiles(sources)).filter((path) => /^(icons[^/]*|scenes\/.*)\.ts$/.test(path))
  for (const file of files.sort()) {
    for (const part of Object.values(await import(join(sources, file))) as Assets[]) {
      for (const [path, asset] of Object.entries(part)) {
        if (path in all) throw new Error(`${path} is made twice, the second time in ${file}`)
        all[path] = asset
      }
    }
  }
  return all
}

async function make(asset: Assets[string]) {
  if ('json' in asset) return JSON.stringify(asset.json)
  if ('frames' in asset) return makeGif(asset)
  // By default the PNG is reduced to a palette of at most 256 colours; lossless turns that off.
  return sharp(render(asset))
    .png(
      asset.lossless
        ? { compressionLevel: 9, adaptiveFiltering: true }
        : { palette: true, effort: 10, compressionLevel: 9 },
    )
    .toBuffer()
}

function makeGif(picture: AnimatedPicture) {
  return sharp(
    picture.frames.map((svg) => render({ ...picture, svg })),
    { join: { animated: true } },
  )
    .gif({ delay: picture.frames.map(() => picture.delay), loop: 0, effort: 10 })
    .toBuffer()
}

/** 1 lu is half a CSS pixel on a phone 375 px wide. */
function render({ width, height, svg, density = 3 }: Picture) {
  const frame = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${svg}</svg>`
  // A width of 48 at the default density gives 48 / 2 * 3 = 72 pixels; the tab GIF, with density
  // 6, gets 144.
  const pixels = Math.round((width / 2) * density)
  return new Resvg(frame, { fitTo: { mode: 'width', value: pixels }, font: { loadSystemFonts: false } })
    .render()
    .asPng()
}

async function write(path: string, content: string | Uint8Array) {
  const file = join(target, path)
  // With recursive, a folder that already exists is no error, which parallel writes to one folder
  // rely on.
  await mkdir(dirname(file), { recursive: true })
  await writeFile(file, content)
}

async function listFiles(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true })
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
}
