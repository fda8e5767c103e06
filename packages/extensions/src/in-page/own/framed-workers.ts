/** The text of `framed-worker.ts`. */
declare const FRAMED_WORKER: string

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
    isModule ? `import ${JSON.stringify(file)}` : `{const FILE=${JSON.stringify(file)};${FRAMED_WORKER}}\n${read(file)}`
  globalThis.Worker = class extends Worker {
    constructor(url: string | URL, options?: WorkerOptions) {
      const file = new URL(url, document.baseURI).href
      const text = isOwn(file) && textFor(file, options?.type === "module")
      super(text ? URL.createObjectURL(new Blob([text], { type: "text/javascript" })) : url, options)
    }
  }
}
