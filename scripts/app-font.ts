import type { Plugin } from 'vite'

const FONT_PACKAGE = '@chinese-fonts/dymh'

/** Loads the app's font in parts, each when its characters are needed, all under the name "DouyinSans". */
export function appFont(): Plugin {
  return {
    name: 'app-font',
    enforce: 'pre',
    transform(code, id) {
      if (!id.includes(FONT_PACKAGE) || !id.includes('.css')) return
      return code
        .replace(/font-family:\s*("[^"]*"|'[^']*'|[^;"']+)/g, 'font-family:"DouyinSans"')
        .replace(/src:\s*local\([^)]*\)\s*,/g, 'src:')
    },
  }
}
