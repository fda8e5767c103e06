/** Runs in the worker, as its text: it finds everything as if it had come from its own file. */
const standIn = (file: string): void => {
  const scope = globalThis as unknown as {
    importScripts: (...urls: ReadonlyArray<string>) => void
    fetch: typeof globalThis.fetch
  }
  const { importScripts, fetch } = scope
  const find = (url: string) => new URL(url, file).href
  Object.defineProperty(globalThis, "location", { value: new URL(file) })
  scope.importScripts = (...urls) => importScripts(...urls.map((url) => find(url)))
  scope.fetch = (input, options) => fetch(input instanceof Request ? input : find(String(input)), options)
}

/** A worker has to be there at once, and so has its text. */
const read = (file: string): string => {
  const request = new XMLHttpRequest()
  request.open("GET", file, false)
  request.send()
  return request.responseText
}

/** Within our window Chromium refuses workers whose file doesn't repeat the window's policy. One that is made of a text shares it. */
export const frameWorkers = (): void => {
  const { Worker } = globalThis
  const isOwn = (url: string) => url.startsWith(`${location.origin}/`) && /^chrome-extension:/.test(url)
  const textFor = (file: string, isModule: boolean) =>
    isModule ? `import ${JSON.stringify(file)}` : `(${standIn})(${JSON.stringify(file)});\n${read(file)}`
  globalThis.Worker = class extends Worker {
    constructor(url: string | URL, options?: WorkerOptions) {
      const file = new URL(url, document.baseURI).href
      const text = isOwn(file) && textFor(file, options?.type === "module")
      super(text ? URL.createObjectURL(new Blob([text], { type: "text/javascript" })) : url, options)
    }
  }
}
