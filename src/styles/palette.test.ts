import { expect, test } from 'vitest'
import palette from './palette.css?raw'

const files = import.meta.glob<string>('/src/**/*.{vue,css,ts}', {
  query: '?raw',
  import: 'default',
  eager: true,
})

test('a style asks only for colours, sizes and times that there are', () => {
  const unknown = Object.entries(files).flatMap(([file, text]) =>
    [...text.matchAll(/var\((--(?:(?:color|text|gap|inset|radius|shadow|time)-[\w-]+|\w+-height))\)/g)]
      .filter(([, name]) => !palette.includes(`${name}: `))
      .map(([, name]) => `${file}: ${name}`),
  )
  expect(unknown).toEqual([])
})
