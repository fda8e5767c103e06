/*
 * Takes a picture of the active page, copies it to the clipboard and then writes it to the
 * downloads folder, reporting the two outcomes apart. A guard receives the page and the capture as
 * an effect that has not run yet, and decides what comes out.
 */
import { join } from "node:path"
import type { Page } from "@ferrune/engine"
import { Effect, Semaphore } from "effect"
import type { ProfileRecord } from "../../core/state/records.ts"
import { freeName } from "../../process/free-name.ts"
import type { Around } from "./pictures.ts"

/** In local time: "Ferrune Screenshot 2026-03-07 at 09.05.03.png". */
export const captureName = (time: number): string => {
  // Swedish writes a date as year, month and day.
  const [day, hour] = new Date(time).toLocaleString("sv-SE").split(" ")
  // Colons cannot stand in a Windows file name, so 09:05:03 becomes 09.05.03.
  return `Ferrune Screenshot ${day} at ${hour?.replaceAll(":", ".")}.png`
}

type Picture = Uint8Array | undefined
/** Lets the picture through, or not. */
type CaptureGuard<Refusal> = (page: Page, taken: Effect.Effect<Picture>) => Effect.Effect<Picture, Refusal>
const WITHOUT_GUARD: CaptureGuard<never> = (_, taken) => taken

/** Copies a picture of the shown page, and saves it among the downloads. */
export const makePageCapture = (browser: Around) => {
  const { desktop, storage } = browser
  // One permit spans listing, naming and writing; otherwise two captures within a second could
  // both find the same name free.
  const saving = Semaphore.makeUnsafe(1)

  const save = Effect.fnUntraced(function* (picture: Uint8Array, name: string, owner: ProfileRecord) {
    const folder = desktop.path("downloads")
    yield* storage.makeDirectory(folder)
    const taken = new Set(yield* storage.list(folder))
    const file = join(
      folder,
      freeName(name, (other) => taken.has(other)),
    )
    const saved = yield* storage.write(file, picture)
    if (saved) browser.downloads.addFile(file, owner.private ? owner.id : null)
    return saved
  }, saving.withPermit)

  const copy = (picture: Uint8Array) =>
    desktop.writePng(picture).pipe(
      Effect.as(true),
      Effect.catch((cause) => Effect.as(Effect.logWarning("Could not copy a picture of the page", cause), false)),
    )

  const capture = Effect.fn("Pictures.capture")(function* <Refusal>(guard: CaptureGuard<Refusal>) {
    // Profile and name are fixed before the guard may wait, so a later switch of profile does not
    // change whose file it is.
    const owner = browser.profiles.shown
    const name = captureName(browser.now())
    const page = browser.tabs.activePage()
    // A failed capture becomes undefined and ends below as neither copied nor saved.
    const taken = Effect.catch(page?.capture ?? Effect.undefined, () => Effect.undefined)
    const picture = page && (yield* guard(page, taken))
    if (!picture) return { copied: false, saved: false }
    return { copied: yield* copy(picture), saved: yield* save(picture, name, owner) }
  })
  return { capture: capture(WITHOUT_GUARD), captureFor: capture }
}
