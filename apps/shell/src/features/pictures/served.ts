/*
 * Answers the interface's requests for icons and snapshots under two address schemes. An icon's
 * address is looked up, fetched from its source and passed on; a snapshot's leads to a file in its
 * profile's folder. An address that neither table knows gets a 404.
 */
import { join } from "node:path"
import type { UiHost, UiRequest, WebAnswer } from "@ferrune/engine"
import { answerWith } from "@ferrune/platform/answer"
import { Effect } from "effect"
import { SNAPSHOT_DIR, SNAPSHOT_SCHEME } from "../../core/storage/snapshots.ts"
import type { Storage } from "../../core/storage/storage.ts"
import { fetchIcon, ICON_SCHEME } from "./icons.ts"
import type { Pictures } from "./pictures.ts"

const FETCH_DEADLINE = "30 seconds"

const missing = () => answerWith(null, { status: 404 })

const passOn = async (icon: WebAnswer) => {
  // Of the site's headers only the content type is taken over; the answer may be cached for a day.
  const headers = {
    "content-type": icon.headers.get("content-type") ?? "",
    "cache-control": "private, max-age=86400",
  }
  return icon.ok ? answerWith(await icon.bytes(), { headers }) : missing()
}

/** Serves the interface documents the icons and the last pictures of pages. */
export const servePictures = (pictures: Pictures, storage: Storage["Service"], uiHost: UiHost["Service"]): void => {
  const icon = ({ url }: UiRequest) => {
    const known = pictures.icons.source(url)
    if (known === undefined) return Effect.succeed(missing())
    // The catch comes last, so a failed fetch, a passed deadline and a body that cannot be read
    // all end as 502.
    return fetchIcon(known).pipe(
      Effect.timeout(FETCH_DEADLINE),
      Effect.flatMap((answer) => Effect.tryPromise(() => passOn(answer))),
      Effect.catchCause(() => Effect.succeed(answerWith(null, { status: 502 }))),
    )
  }

  const snapshot = ({ url }: UiRequest) => {
    const file = pictures.snapshots.file(url)
    if (file === undefined) return Effect.succeed(missing())
    // With no-store the document asks again each time and sees a picture that has since been
    // replaced.
    return Effect.map(storage.readBytes(join(file.dir, SNAPSHOT_DIR, file.name)), (bytes) =>
      bytes === undefined
        ? missing()
        : answerWith(bytes, {
            headers: { "content-type": "image/jpeg", "cache-control": "no-store" },
          }),
    )
  }

  uiHost.serveUi(ICON_SCHEME, icon)
  uiHost.serveUi(SNAPSHOT_SCHEME, snapshot, "Us")
}
