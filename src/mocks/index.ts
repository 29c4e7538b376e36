/** Canned answers. The file says the path: `varnel/v1/topics.ts` answers "/varnel/v1/topics". */

/** A fixed answer, or a function of the request. With a numeric `code` it is a whole envelope. */
type Canned = unknown

const files = import.meta.glob<Canned>('./varnel/**/*.{ts,json}', { eager: true, import: 'default' })

const pathOf = (file: string) => file.slice(1).replace(/(\/index)?\.\w+$/, '')

export const mockRoutes = new Map(Object.entries(files).map(([file, answer]) => [pathOf(file), answer]))
