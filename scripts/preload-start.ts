import type { Plugin } from 'vite'

/** The page names the scripts of `main.ts`, so that they load while `boot.ts` opens the storage. */
export const preloadStart = (): Plugin => ({
  name: 'preload-start',
  transformIndexHtml: {
    order: 'post',
    handler(_, { bundle = {} }) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const files = new Set(chunks.filter(({ name }) => name === 'main').map(({ fileName }) => fileName))
      for (const file of files)
        for (const needed of chunks.find(({ fileName }) => fileName === file)?.imports ?? [])
          files.add(needed)
      const link = (file: string) => ({ rel: 'modulepreload', crossorigin: true, href: `/${file}` })
      return [...files].map((file) => ({ tag: 'link', attrs: link(file) }))
    },
  },
})
