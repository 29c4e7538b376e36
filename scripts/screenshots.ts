// Draws the sample screenshots in backend/seed/screenshots. Their text is also stored in the file, for the simulated
// text recognition: npx tsx scripts/screenshots.ts
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { crc32 } from 'node:zlib'
import { chromium } from 'playwright-core'
import { TEXT_KEYWORD } from '../src/kit/media/png-text.ts'
import { findChromium } from './browsers.mjs'

const folder = join(import.meta.dirname, '../backend/seed/screenshots')

const screenshots = {
  'memo.png': `搬家前要做的事

1. 把爸爸的信放进铁盒，随身带走
2. 阳台的栀子花送给楼下阿姨
3. 最后一晚，在空房间里吃一碗面`,
  'moments.png': `凌晨四点到的山顶，风把帐篷吹得像一面鼓。

太阳出来的时候没有人说话，只有保温杯里的姜茶冒着热气。`,
}

/** A PNG chunk with UTF-8 text, put right behind the header. */
function withText(png: Buffer, text: string): Buffer {
  const body = Buffer.concat([Buffer.from('iTXt'), Buffer.from(`${TEXT_KEYWORD}\0\0\0\0\0${text}`)])
  const length = Buffer.alloc(4)
  length.writeUInt32BE(body.length - 4)
  const check = Buffer.alloc(4)
  check.writeUInt32BE(crc32(body))
  const headerEnd = 33
  return Buffer.concat([png.subarray(0, headerEnd), length, body, check, png.subarray(headerEnd)])
}

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({ viewport: { width: 390, height: 640 } })
await mkdir(folder, { recursive: true })
for (const [name, text] of Object.entries(screenshots)) {
  await page.setContent(
    `<pre style="margin: 48px 24px; font: 17px/1.7 sans-serif; white-space: pre-wrap">${text}</pre>`,
  )
  await writeFile(join(folder, name), withText(await page.screenshot(), text))
}
await browser.close()
