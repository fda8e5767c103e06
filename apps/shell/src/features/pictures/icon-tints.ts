import type { ThemeColor } from "@ferrune/protocol"
import { Effect } from "effect"
import type { ProfileRecord } from "../../core/state/records.ts"
import type { Around } from "./pictures.ts"
import { tintOfIcon } from "./tints.ts"

/** The colour that a site's icon is remembered by: none until it is computed, once for each icon. */
export const makeIconTints = ({ desktop, runFork, window }: Around) => {
  const tints = new Map<string, ThemeColor | null>()

  const compute = (favicon: string, { session }: ProfileRecord) =>
    tintOfIcon(session, favicon, desktop.pixels).pipe(
      Effect.map((tint) => {
        tints.set(favicon, tint)
        if (tint !== null) window.publish()
      }),
    )

  return (favicon: string | null, owner: ProfileRecord): ThemeColor | null => {
    if (favicon === null) return null
    const known = tints.get(favicon)
    if (known !== undefined) return known
    tints.set(favicon, null)
    runFork(compute(favicon, owner))
    return null
  }
}
