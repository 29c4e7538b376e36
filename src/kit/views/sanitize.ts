/** What markup from outside may hold. Everything else is left out, its text stays. */
const ELEMENTS = new Set(
  'p div span br hr b strong i em u s del sub sup small h1 h2 h3 h4 h5 h6 ul ol li blockquote pre code img'.split(
    ' ',
  ),
)
/** Elements whose text is not for readers. */
const SILENT = new Set(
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
 * Builds the allowed elements anew: no scripts, handlers, frames, forms, links, nor anything that could lie over the
 * app. The parser's document is inert, so nothing in the markup runs or loads on the way.
 */
export function sanitized(html: string): DocumentFragment {
  const result = document.createDocumentFragment()
  result.append(...[...new DOMParser().parseFromString(html, 'text/html').body.childNodes].flatMap(rebuilt))
  return result
}

function rebuilt(node: Node): Node[] {
  if (node instanceof Text || node.nodeType === Node.TEXT_NODE)
    return [document.createTextNode(node.nodeValue ?? '')]
  if (node.nodeType !== Node.ELEMENT_NODE) return []
  const source = node as HTMLElement
  const name = source.localName
  if (SILENT.has(name)) return []
  const children = [...source.childNodes].flatMap(rebuilt)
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
