import { afterEach, expect, test } from 'vitest'
import { pause } from '../pause'
import { sanitize } from './sanitize'

const spy = window as { hit?: string[] }
afterEach(() => delete spy.hit)

function shown(html: string): string {
  const box = document.createElement('div')
  box.append(sanitize(html))
  document.body.append(box)
  return box.innerHTML
}

test('text elements, pictures and their harmless styles stay', () => {
  const html =
    '<h2>春</h2><p style="color: red; text-align: center;">你<b>好</b><br>&lt;b&gt;</p><img alt="照片" src="https://example.com/a.jpg">'
  const [heading, rest] = shown(html).split('</h2>')
  expect(heading).toBe('<h2>春')
  expect(rest).toContain('<p style="color: red; text-align: center;">你<b>好</b><br>&lt;b&gt;</p>')
  expect(rest).toContain('src="https://example.com/a.jpg"')
})

test('HTML from outside runs nothing, loads nothing, covers nothing and has no links', async () => {
  spy.hit = []
  const attacks = [
    '<img src=x onerror="hit.push(1)">',
    '<img src="data:image/png,x" onerror="hit.push(2)" onload="hit.push(2)">',
    '<img src="javascript:hit.push(3)"><img src="data:image/svg+xml,<svg onload=hit.push(3)>">',
    '<script>hit.push(4)</scr' + 'ipt><svg onload="hit.push(4)"><script>hit.push(4)</script></svg>',
    '<iframe srcdoc="<script>parent.hit.push(5)</script>"></iframe><object data="javascript:hit.push(5)"></object>',
    '<a href="javascript:hit.push(6)" onclick="hit.push(6)">link</a>',
    '<form action="//evil"><input autofocus onfocus="hit.push(7)"><button formaction="//evil">go</button></form>',
    '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=hit.push(8)&gt;">',
    '<noscript><p title="</noscript><img src=x onerror=hit.push(9)>">',
    '<template><img src=x onerror="hit.push(10)"></template><style>*{display:none}</style><link rel=stylesheet href=//evil>',
    '<p style="position:fixed;inset:0;z-index:9999;background:url(//evil);background-color:url(//evil)">cover</p>',
    '<p id="app" class="page" is="x-y" name="body" data-page="1">names</p><base href="//evil"><meta http-equiv=refresh content="0;//evil">',
    '<details open ontoggle="hit.push(11)"><summary>x</summary></details><video autoplay onplay="hit.push(11)"><source onerror="hit.push(11)"></video>',
  ]
  const box = document.createElement('div')
  box.innerHTML = attacks.map(shown).join('')
  for (const element of box.querySelectorAll('*')) {
    for (const { name, value } of element.attributes) {
      expect(['src', 'alt', 'style']).toContain(name)
      expect(value).not.toMatch(/evil|script|position/)
    }
    expect(element.localName).toMatch(/^(p|img)$/)
  }
  await pause(200)
  expect(spy.hit).toEqual([])
  expect(box.textContent).toContain('link')
})
