/** Where the worker's own file lies. */
declare const FILE: string

// The worker finds everything as if it had come from there.
const scope = globalThis as unknown as {
  importScripts: (...urls: ReadonlyArray<string>) => void
  fetch: typeof globalThis.fetch
}
const { importScripts, fetch } = scope
const find = (url: string) => new URL(url, FILE).href
Object.defineProperty(globalThis, "location", { value: new URL(FILE) })
scope.importScripts = (...urls) => importScripts(...urls.map(find))
scope.fetch = (input, options) => fetch(input instanceof Request ? input : find(String(input)), options)

export {}
