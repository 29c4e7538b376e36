/** Allowed elements. Others are removed, but their text stays. */
const TEXT_ELEMENTS = new Set(
  'p div span br hr b strong i em u s del sub sup small h1 h2 h3 h4 h5 h6 ul ol li blockquote pre code'.split(
    ' ',
  ),
)
const ELEMENTS = new Set([...TEXT_ELEMENTS, 'img'])
/** Elements removed together with their text. */
const REMOVED = new Set(
  'script style template noscript iframe object embed svg math title textarea select button audio video'.split(
    ' ',
  ),
)
const STYLES = [
  'color',
  'background-color',
  'font-weight',
  'font-style',
  'text-align',
  'text-decoration-line',
]
const PICTURE = /^(https?:|data:image\/(png|jpe?g|gif|webp);|blob:|\/static\/)/i

/**
 * Copies only allowed elements: no scripts, handlers, frames, forms or links, and nothing that could cover the app.
 * Nothing in the HTML runs or loads meanwhile, because the parser's document is inactive.
 */
export function sanitize(html: string, elements = ELEMENTS): DocumentFragment {
  const result = document.createDocumentFragment()
  const { childNodes } = new DOMParser().parseFromString(html, 'text/html').body
  result.append(...[...childNodes].flatMap((node) => rebuild(node, elements)))
  return result
}

/** The same without pictures, as HTML. */
export function textMarkup(html: string): string {
  const box = document.createElement('div')
  box.append(sanitize(html, TEXT_ELEMENTS))
  return box.innerHTML
}

function rebuild(node: Node, elements: Set<string>): Node[] {
  if (node instanceof Text || node.nodeType === Node.TEXT_NODE)
    return [document.createTextNode(node.nodeValue ?? '')]
  if (node.nodeType !== Node.ELEMENT_NODE) return []
  const source = node as HTMLElement
  const name = source.localName
  if (REMOVED.has(name)) return []
  const children = [...source.childNodes].flatMap((child) => rebuild(child, elements))
  if (!elements.has(name)) return children

  const element = document.createElement(name)
  for (const style of STYLES) {
    const value = source.style?.getPropertyValue(style)
    if (value) element.style.setProperty(style, value)
  }
  if (element instanceof HTMLImageElement) {
    const address = source.getAttribute('src') ?? ''
    if (!PICTURE.test(address)) return []
    element.src = address
    element.alt = source.getAttribute('alt') ?? ''
  }
  element.append(...children)
  return [element]
}
