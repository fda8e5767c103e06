import type { Desktop, Session } from "@ferrune/engine"
import type { SiteCapture } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"
import { makeSnapshots } from "../../core/storage/snapshots.ts"
import type { Storage } from "../../core/storage/storage.ts"
import type { RunFork } from "../../process/run-fork.ts"
import { makePageCapture } from "./capture.ts"
import { makeIconTints } from "./icon-tints.ts"
import { ICON_REQUEST, makeIcons } from "./icons.ts"
import { makePagePictures } from "./of-pages.ts"

export interface PicturesOptions {
  readonly storage: Storage["Service"]
  readonly desktop: Desktop["Service"]
  readonly shownTab: () => TabRecord | undefined
  readonly shownProfile: () => ProfileRecord
  /** Whether the interface goes on in the colour of a page's top edge. */
  readonly samplesEdges: () => boolean
  /** Among the downloads. */
  readonly listFile: (path: string, owner: ProfileRecord) => void
  readonly now: () => number
  readonly runFork: RunFork
  readonly publish: () => void
}

/** The icons, last pictures and colours of pages, and the screenshots that the user takes. */
export const makePictures = (options: PicturesOptions) => {
  const { runFork, publish } = options
  const icons = makeIcons()
  const snapshots = makeSnapshots()
  const { capture, captureFor } = makePageCapture(options)
  let lastCapture: SiteCapture | null = null

  const captureForSite = Effect.gen(function* () {
    const outcome = yield* capture
    lastCapture = { id: (lastCapture?.id ?? 0) + 1, ...outcome }
    publish()
  })

  return {
    icons,
    snapshots,
    ...makePagePictures(options, snapshots),
    tintOf: makeIconTints(options),
    /** From where the interface loads an icon. */
    iconUrl: (favicon: string | null, { id, session }: ProfileRecord): string | null =>
      favicon === null ? null : icons.url(favicon, { key: id, value: session }),
    fetchIcon: (source: string, session: Session) => session.fetch(source, ICON_REQUEST),
    /** What became of a picture of the shown page. */
    capture,
    /** The same for somebody who gets it only through a guard. */
    captureFor,
    /** The last one that the site controls took. */
    lastCapture: () => lastCapture,
    commands: { CaptureSite: () => void runFork(captureForSite) } satisfies Feature["commands"],
  }
}

export type Pictures = ReturnType<typeof makePictures>
