import { EXTENSION_FILES } from "../../shared/extension-files.ts"
import type { Native, PagePort } from "../../shared/page-port.ts"

const END = `.${EXTENSION_FILES}/`
/** The name that stands for an extension has 32 letters. */
const PLACE = "https://".length + 32

/** In Chromium a page's list of what it loaded leaves out what extensions added, which may lie where the page finds no address. */
export const hideFiles = ({ replace, apply }: PagePort): void => {
  const { get: nameOf } = Reflect.getOwnPropertyDescriptor(PerformanceEntry.prototype, "name") as { get: Native }
  const { indexOf } = String.prototype
  const isHidden = (entry: unknown) => apply(indexOf, apply(nameOf, entry, []), [END]) === PLACE

  /** The list is the caller's alone. */
  const withoutHidden = (entries: unknown): unknown => {
    const all = entries as Array<unknown>
    let shown = 0
    for (let at = 0; at < all.length; at++) if (!isHidden(all[at])) all[shown++] = all[at]
    if (shown < all.length) all.length = shown
    return all
  }
  for (const { prototype } of [Performance, PerformanceObserverEntryList, PerformanceObserver])
    for (const name of ["getEntries", "getEntriesByType", "getEntriesByName", "takeRecords"])
      replace(prototype, name, (native, self, args) => withoutHidden(apply(native, self, args)))
}
