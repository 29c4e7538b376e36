import { readFile } from 'node:fs/promises'
import type { Plugin } from 'vite'
import { updatePublicKey } from '../backend/records/secrets.ts'
import { PLAYED_MAP_KEY } from '../contract/places.ts'

/** Gives the app the address of the local services, so that one build runs on any port. */
export function servedSettings(backendPort = process.env.BACKEND_PORT ?? '5180'): Plugin {
  const api = `http://localhost:${backendPort}`
  const web = `http://127.0.0.1:${backendPort}`
  const settings = {
    API_BASE_URL: api,
    WS_URL: `ws://localhost:${backendPort}/varnel/v1/ai/polish`,
    MAP_URL: `${web}/map`,
    MAP_KEY: PLAYED_MAP_KEY,
    ANALYTICS_URL: `${web}/analytics`,
    WEB_HOST: web,
    SAMPLE_IMAGE: `${web}/files/topic-5/mountain-path.png`,
    UPDATE_KEY: updatePublicKey,
  }

  const script = `<script>window.mivraSettings = ${JSON.stringify(settings)}</script>`
  const withSettings = (html: string) => html.replace('<head>', `<head>${script}`)
  return {
    name: 'served-settings',
    transformIndexHtml: { order: 'pre', handler: (html, { server }) => (server ? withSettings(html) : html) },
    configurePreviewServer({ middlewares, config }) {
      middlewares.use(async (request, response, next) => {
        if (request.url?.split('?')[0] !== '/') return next()
        response.setHeader('Content-Type', 'text/html; charset=utf-8')
        response.end(withSettings(await readFile(`${config.build.outDir}/index.html`, 'utf8')))
      })
    },
  }
}
