/*
 * Remembers one tint for each icon source and computes it in the background. The first request
 * starts the fetch and returns null; a tint found later is stored and makes the window publish.
 */
import type { ThemeColor } from "@ferrune/protocol"
import { Effect } from "effect"
import { fetchIcon, type IconSource } from "./icons.ts"
import type { Around } from "./pictures.ts"
import { tintOfIcon } from "./tints.ts"

/** The colour that a site's icon is remembered by: none until it is computed, once for each icon. */
export const makeIconTints = (
  { desktop, runFork, window }: Around,
  sourceOf: (iconUrl: string) => IconSource | undefined,
) => {
  const tints = new Map<string, ThemeColor | null>()

  const compute = (source: IconSource) =>
    tintOfIcon(fetchIcon(source), desktop.pixels).pipe(
      Effect.map((tint) => {
        tints.set(source.src, tint)
        if (tint !== null) window.publish()
      }),
    )

  return (iconUrl: string | null): ThemeColor | null => {
    const source = iconUrl === null ? undefined : sourceOf(iconUrl)
    if (source === undefined) return null
    const known = tints.get(source.src)
    if (known !== undefined) return known
    // Set before the work starts: requests made meanwhile find null, which is not undefined, and
    // start no second fetch.
    tints.set(source.src, null)
    runFork(compute(source))
    return null
  }
}
