import type { Plugin } from 'vite'

/** The page names the files of `main.ts` and of the first page, so that they load while `boot.ts` opens the storage. */
export const preloadStart = (): Plugin => ({
  name: 'preload-start',
  transformIndexHtml: {
    order: 'post',
    handler(_, { bundle = {} }) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const needed = new Set(chunks.filter(({ name }) => name === 'main' || name === 'launch'))
      for (const { imports } of needed)
        for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
      const link = (file: string, attrs: object) => ({
        tag: 'link',
        attrs: { ...attrs, crossorigin: true, href: `/${file}` },
      })
      return [...needed].flatMap(({ fileName, viteMetadata }) => [
        link(fileName, { rel: 'modulepreload' }),
        ...[...(viteMetadata?.importedCss ?? [])].map((css) => link(css, { rel: 'preload', as: 'style' })),
      ])
    },
  },
})
