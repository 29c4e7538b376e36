import type { Plugin } from 'postcss'

/** Supports `32lu` in styles: 750 layout units are the width of the app. */
export function layoutUnits(): Plugin {
  return {
    postcssPlugin: 'layout-units',
    Declaration(declaration) {
      if (!declaration.value.includes('lu')) return
      declaration.value = declaration.value.replace(
        /(?<![\w#.-])(-?\d*\.?\d+)lu\b/g,
        (_, length: string) => `${+(Number(length) / 7.5).toFixed(4)}vw`,
      )
    },
  }
}
