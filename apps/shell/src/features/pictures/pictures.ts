import type { WebAnswer } from "@ferrune/engine"
import type { SiteCapture } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { makeSnapshots } from "../../core/storage/snapshots.ts"
import { makePageCapture } from "./capture.ts"
import { makeIconTints } from "./icon-tints.ts"
import { fetchIcon, makeIcons } from "./icons.ts"
import { makePagePictures } from "./of-pages.ts"

export type Around = Pick<
  Cores,
  "desktop" | "downloads" | "now" | "profiles" | "runFork" | "storage" | "tabs" | "window"
>

/** The icons, last pictures and colours of pages, and the screenshots that the user takes. */
export const makePictures = (browser: Around) => {
  const icons = makeIcons()
  const snapshots = makeSnapshots()
  const { capture, captureFor } = makePageCapture(browser)
  let lastCapture: SiteCapture | null = null

  const iconUrl = (favicon: string | null, { id, session }: ProfileRecord, page?: string): string | null =>
    favicon === null ? null : icons.url(favicon, { key: id, value: session }, page)

  const captureForSite = Effect.gen(function* () {
    const outcome = yield* capture
    lastCapture = { id: (lastCapture?.id ?? 0) + 1, ...outcome }
    browser.window.publish()
  })

  return {
    icons,
    snapshots,
    ...makePagePictures(browser, snapshots),
    /** Of an icon that has an address for the interface. */
    tintOf: makeIconTints(browser, icons.source),
    /** From where the interface loads the icon of that page. */
    iconUrl,
    fetchIcon: (favicon: string, owner: ProfileRecord, page: string): Effect.Effect<WebAnswer, unknown> => {
      const source = icons.source(iconUrl(favicon, owner, page) ?? "")
      return source ? fetchIcon(source) : Effect.fail(new Error("No session fetches this icon"))
    },
    /** What became of a picture of the shown page. */
    capture,
    /** The same for an agent, which gets it only through a guard. */
    captureFor,
    /** The last one that the site controls took. */
    lastCapture: () => lastCapture,
    commands: { CaptureSite: () => void browser.runFork(captureForSite) } satisfies Feature["commands"],
  }
}

export type Pictures = ReturnType<typeof makePictures>
