/** Allowed elements. Others are removed, but their text stays. */
const ELEMENTS = new Set(
  'p div span br hr b strong i em u s del sub sup small h1 h2 h3 h4 h5 h6 ul ol li blockquote pre code img'.split(
    ' ',
  ),
)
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
export function sanitize(html: string): DocumentFragment {
  const result = document.createDocumentFragment()
  result.append(...[...new DOMParser().parseFromString(html, 'text/html').body.childNodes].flatMap(rebuild))
  return result
}

function rebuild(node: Node): Node[] {
  if (node instanceof Text || node.nodeType === Node.TEXT_NODE)
    return [document.createTextNode(node.nodeValue ?? '')]
  if (node.nodeType !== Node.ELEMENT_NODE) return []
  const source = node as HTMLElement
  const name = source.localName
  if (REMOVED.has(name)) return []
  const children = [...source.childNodes].flatMap(rebuild)
  if (!ELEMENTS.has(name)) return children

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
