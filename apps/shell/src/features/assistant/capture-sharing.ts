import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { MessageBox } from "@ferrune/engine"
import { Effect } from "effect"
import { privateFolder } from "../../process/private-folders.ts"
import { runTool } from "../local-desk/run-tool.ts"

const PATIENCE_MS = 45_000
const PUBLISH = 1

const QUESTION: MessageBox = {
  kind: "Question",
  message: "Publier cette capture sur Ferrune Share ?",
  detail:
    "Toute personne disposant du lien pourra voir la capture. Vérifiez les informations visibles avant de publier.",
  buttons: ["Annuler", "Publier la capture"],
  defaultButton: 0,
  cancelButton: 0,
}

interface SharingOptions {
  /** The program that uploads a file and prints its public address. */
  readonly tool: string
  /** Where public addresses lie. */
  readonly host: string
  readonly ask: (box: MessageBox) => Effect.Effect<number>
}

const isPublicAddress = (text: string, host: string): boolean => {
  const url = URL.parse(text)
  return (
    url?.protocol === "https:" &&
    url.host === host &&
    url.href === text &&
    /^\/[\w-]+\/?$/.test(url.pathname + url.search + url.hash)
  )
}

const upload = Effect.fnUntraced(function* ({ tool, host }: SharingOptions, picture: Uint8Array) {
  const file = join(yield* privateFolder("ferrune-capture"), "capture.png")
  yield* Effect.tryPromise(() => writeFile(file, picture, { flag: "wx", mode: 0o600 }))
  const address = yield* runTool(tool, ["upload", file], PATIENCE_MS)
  return isPublicAddress(address, host) ? address : yield* Effect.fail(new Error("Unexpected Share URL"))
}, Effect.scoped)

/** Publishes a picture once the user has agreed, and gives its address; the empty text when they decline. */
export const shareCapture = Effect.fnUntraced(function* (options: SharingOptions, png: Uint8Array) {
  // Drawn anew, it carries nothing but what can be seen.
  const picture = yield* Effect.tryPromise(async () => (await import("sharp")).default(png).png().toBuffer())
  return (yield* options.ask(QUESTION)) === PUBLISH ? yield* upload(options, picture) : ""
})
