import type { OutputBundle, OutputChunk } from 'rolldown'
import type { Plugin } from 'vite'

/** Lets Chromium compile all functions of a file while it loads, on another thread than the app's. */
const COMPILE_WHILE_LOADING = '//# allFunctionsCalledOnLoad\n'

/** These files and all that they import. */
function filesOf(names: string[], bundle: OutputBundle): OutputChunk[] {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
  const needed = new Set(chunks.filter(({ name }) => names.includes(name)))
  for (const { imports } of needed)
    for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
  return [...needed]
}

/** Loads the files of `main.ts` and of the first page while `boot.ts` opens the storage. */
export const quickStart = (): Plugin => ({
  name: 'quick-start',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const files = filesOf(['main', 'launch'], bundle)
      const styles = files.flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
      const links = [
        ...files.map(({ fileName }) => ({ rel: 'modulepreload', href: `/${fileName}` })),
        // Without the link `boot.ts` loads the styles again.
        ...styles.map((style) => ({ rel: 'stylesheet', href: `/${style}`, onerror: 'this.remove()' })),
      ]
      return links
        .filter(({ href }) => !html.includes(href))
        .map((attrs) => ({ tag: 'link', attrs: { crossorigin: true, ...attrs }, injectTo: 'head' as const }))
    },
  },
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      for (const chunk of filesOf(['main', 'launch', 'home'], bundle))
        chunk.code = COMPILE_WHILE_LOADING + chunk.code
    },
  },
})
