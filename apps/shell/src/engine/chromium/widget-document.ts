import { readFile } from "node:fs/promises"
import { answerWith } from "@ferrune/platform/answer"
import { WIDGET_URL } from "@ferrune/protocol"
import { Effect } from "effect"

const HEADERS = {
  "Content-Type": "text/html; charset=utf-8",
  "Content-Security-Policy":
    "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:; connect-src 'none'; frame-src 'none'; worker-src 'none'; form-action 'none'; base-uri 'none'; sandbox allow-scripts",
  "Permissions-Policy":
    "camera=(), microphone=(), geolocation=(), display-capture=(), clipboard-read=(), clipboard-write=(), fullscreen=(), payment=(), usb=()",
}

const documentWith = (script: string): string => {
  const inline = script.replace(/<\/script/gi, "<\\/script")
  return `<!doctype html><meta charset="utf-8"><body><div id="root"></div><script>${inline}</script></body>`
}

/** Serves the one document in which widgets of mods are drawn, with the runtime that draws them. */
export const makeWidgetHandler = (runtimePath: string) => {
  let document: string | undefined
  return Effect.fnUntraced(function* ({ url }: { readonly url: string }) {
    if (url !== WIDGET_URL) return answerWith(null, { status: 404 })
    // Read on the first request; when that fails, the next one tries again.
    document ??= documentWith(yield* Effect.promise(() => readFile(runtimePath, "utf8")))
    return answerWith(document, { headers: HEADERS })
  })
}
