/** The text of a script for documents. Its type alone knows what the script's module exports. */
export type DocumentScript<Exports = unknown> = string & { readonly exports?: Exports }

type ValuesOf<Called> = Called extends (...values: infer Values) => unknown ? Values : never

/** The code that finds, in a document, a function of a script's module. */
export const functionOf = <Exports>(script: DocumentScript<Exports>, name: keyof Exports & string): string =>
  `(${script}).${name}`

/** The code that calls it. */
export const callOf = <Exports, Name extends keyof Exports & string>(
  script: DocumentScript<Exports>,
  name: Name,
  ...values: ValuesOf<Exports[Name]>
): string => `${functionOf(script, name)}(...${JSON.stringify(values)})`
