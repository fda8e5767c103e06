/*
 * Lets the user draw on a capture of the shown page, then saves or shares the result. Edit marks
 * the tab as being edited, and Save and Share take a picture only while that mark is on the tab of
 * their request. The picture arrives as a data address and is turned into bytes before either uses
 * it.
 */
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { AgencyRequest } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Operations } from "./assistant.ts"
import { done, type Operation, orElseTell, refused } from "./outcome.ts"
import type { PageOperation, ShownPage } from "./shown-page.ts"

const START = "data:image/png;base64,"
const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

type Around = Pick<Cores, "tabs" | "window" | "storage" | "desktop" | "downloads">

/** Publishes a picture, and gives its address or the empty text when the user declines. */
export type Share = (png: Uint8Array) => Effect.Effect<string, unknown>

/**
 * Decoding base64 in Node skips what it can't read instead of throwing, so the prefix alone proves
 * little. The first eight bytes must also be PNG's signature; what follows them isn't looked at. A
 * missing address counts as empty and gives undefined.
 */
const pngOf = (address = ""): Uint8Array | undefined => {
  if (!address.startsWith(START)) return undefined
  const bytes = Buffer.from(address.slice(START.length), "base64")
  return bytes.subarray(0, SIGNATURE.length).equals(SIGNATURE) ? bytes : undefined
}

const save = Effect.fnUntraced(function* (
  { desktop, downloads, storage }: Around,
  png: Uint8Array,
  { isCurrent }: ShownPage,
) {
  const folder = desktop.path("downloads")
  // The random name keeps one capture from replacing another.
  const path = join(folder, `Ferrune-${randomUUID()}.png`)
  yield* storage.makeDirectory(folder)
  if (!(yield* storage.write(path, png))) return refused("Enregistrement impossible.")
  // If the user has moved on during the writing, the file stays on disk but isn't added to the
  // list of downloads.
  if (isCurrent()) downloads.addFile(path, null)
  return done("PNG enregistré dans Téléchargements.")
})

/**
 * An empty address means that the user declined, which is no failure. After a real failure the
 * picture may already be public, so the message asks to check before trying again.
 */
const publish = (share: Share, png: Uint8Array) =>
  share(png).pipe(
    Effect.map((address) => (address === "" ? refused("Publication annulée.") : done("Lien public créé.", address))),
    orElseTell("Partage non confirmé. Vérifiez Ferrune Share avant de réessayer."),
  )

/** Pictures of the shown page that the user draws on. */
export const captureOperations = (
  browser: Around,
  onPage: (operation: PageOperation) => Operation,
  share: Share | undefined,
): Pick<Operations, "Edit" | "Save" | "Share"> => {
  const withPicture = (use: (png: Uint8Array, shown: ShownPage) => ReturnType<PageOperation>): Operation =>
    onPage(({ png, tab }: AgencyRequest, shown) => {
      // The mark is compared when the operation runs, so a picture that comes after editing has
      // ended is refused like a missing one.
      const picture = browser.tabs.editingCapture === tab ? pngOf(png) : undefined
      return picture ? use(picture, shown) : Effect.succeed(refused("Image absente ou trop volumineuse."))
    })
  return {
    Edit: onPage((_, { tab }) =>
      Effect.sync(() => {
        browser.tabs.editCapture(tab.id)
        browser.window.ui.page.focus()
        return done()
      }),
    ),
    Save: withPicture((png, shown) => save(browser, png, shown)),
    Share: withPicture((png) => (share ? publish(share, png) : Effect.succeed(refused("Ferrune Share indisponible.")))),
  }
}
