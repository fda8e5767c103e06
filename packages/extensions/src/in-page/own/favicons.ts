/*
 * Answers requests for `/_favicon/` addresses with data URLs that `call` brings, in place of a
 * fetch and, where there is a document, after an image there has failed to load.
 */
import type { Call } from "../calls.ts"

const PATH = "/_favicon/"

/** Chromium has no icons of our pages: the extension's own contexts get them from the main process. */
export const serveFavicons = (call: Call): void => {
  const isIcon = (url: string) => URL.parse(url, location.href)?.pathname.startsWith(PATH) === true
  const read = async (url: string) =>
    `data:image/png;base64,${await call("favicon.read", [new URL(url, location.href).href])}`

  const { fetch } = globalThis
  globalThis.fetch = async (input, options) => {
    const url = input instanceof Request ? input.url : String(input)
    return url.includes(PATH) && isIcon(url) ? fetch(await read(url)) : fetch(input, options)
  }
  if (typeof document === "undefined") return
  // Error events of images don't bubble, so the window hears them only while capturing. The data
  // URL set below has no such path and isn't asked for twice.
  addEventListener(
    "error",
    (event) => {
      const image = event.target
      if (!(image instanceof HTMLImageElement) || !isIcon(image.src)) return
      event.stopImmediatePropagation()
      void read(image.src).then((data) => {
        image.src = data
      })
    },
    true,
  )
}
