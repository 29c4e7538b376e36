import { beforeAll, expect, test } from 'vitest'
import { defineComponent, h, type VNode } from 'vue'
import { open, runPages } from '@/testing/pages'
import FileView from './FileView.vue'

/** A PDF file with a page for each colour, such as "1 0 0" for red. */
function pdf(colours: string[]): string {
  const pages = colours.map((colour, index) => {
    const drawing = `${colour} rg 0 0 300 400 re f`
    return `${index + 10} 0 obj <</Type /Page /Parent 2 0 R /Contents ${index + 20} 0 R>> endobj
${index + 20} 0 obj <</Length ${drawing.length}>> stream\n${drawing}\nendstream endobj`
  })
  const kids = colours.map((_, index) => `${index + 10} 0 R`).join(' ')
  return `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Count ${colours.length} /Kids [${kids}] /MediaBox [0 0 300 400]>> endobj
${pages.join('\n')}
trailer <</Root 1 0 R>>`
}

let view: () => VNode
beforeAll(() => runPages({ file: defineComponent(() => () => view()) }, ['other']))

async function show(content: string, events: Record<string, unknown>) {
  const src = URL.createObjectURL(new Blob([content]))
  view = () => h(FileView, { src, type: 'application/pdf', style: 'height: 400px', ...events })
  await open('/file')
}

test('all pages of a PDF file can be read, and only those near the screen take memory', async () => {
  const opened: string[] = []
  await show(pdf(['1 0 0', '0 1 0', '0 0 1', '1 0 0', '0 1 1']), {
    onOpen: (picture: string) => opened.push(picture),
  })
  const colours = () =>
    [...document.querySelectorAll('canvas')].map((canvas) =>
      canvas.width ? [...canvas.getContext('2d')!.getImageData(9, 9, 1, 1).data.slice(0, 3)].join() : '',
    )
  // The first file also loads the reader, which is large.
  await expect.poll(colours, { timeout: 40_000 }).toEqual(['255,0,0', '0,255,0', '', '', ''])
  document.querySelectorAll('canvas')[4]!.scrollIntoView()
  await expect.poll(colours).toEqual(['', '', '', '255,0,0', '0,255,255'])
  document.querySelectorAll('canvas')[4]!.click()
  await expect.poll(() => opened).toEqual([expect.stringMatching(/^data:image/)])
})

test('a damaged PDF file is reported', async () => {
  let reports = 0
  await show('%PDF-1.4 and nothing else', { onUnreadable: () => reports++ })
  await expect.poll(() => reports, { timeout: 40_000 }).toBe(1)
})
