/*
 * Decides which addresses count as the client's and keeps them as short lists in the memory, or in
 * a backup text. `clientPages` works out the domains and filters both open tabs and remembered
 * lists by them; `rememberedPages` builds on it to give the next entries, which the caller has to
 * store. What is read back, from memory or from a file, is checked again, because the domains may
 * have changed since.
 */
import { clientPath, type Domains, httpsOrigin } from "../domains/addresses.ts"
import { type Known, siteDomains, sitesKey } from "../domains/site-domains.ts"
import type { Memory, MemoryChanges } from "../memory.ts"
import type { Place, PlaceTab } from "../place.ts"

const MOST = 20

/** A remembered list of addresses; whatever else the text holds is left out. */
const pathList = (text: string | undefined): ReadonlyArray<string> => {
  try {
    const list: unknown = JSON.parse(text ?? "[]")
    // Filters before it cuts, so entries that aren't text don't use up the 20 places.
    return Array.isArray(list) ? list.filter((entry) => typeof entry === "string").slice(0, MOST) : []
  } catch {
    return []
  }
}

/**
 * A set keeps the first of equal paths in its place, so the order of the input decides which
 * survive the cut.
 */
const firstOf = (paths: ReadonlyArray<string>): ReadonlyArray<string> => [...new Set(paths)].slice(0, MOST)

export type ClientPages = Domains & {
  readonly key: string
  /** The client's pages that are open. */
  readonly open: ReadonlyArray<PlaceTab & { readonly path: string }>
  /** Those remembered under the suffix that still are the client's. */
  readonly remembered: (suffix: string) => ReadonlyArray<string>
}

export const clientPages = (memory: Memory, place: Place, known: Known): ClientPages => {
  const key = sitesKey(place)
  const domains = siteDomains(memory, place, known)
  const pathOf = (url: string) => clientPath(url, place.scope, domains)
  return {
    ...domains,
    key,
    open: place.tabs.map((tab) => ({ ...tab, path: pathOf(tab.url) })).filter(({ path }) => path !== ""),
    // Keeps an address only if `clientPath` gives it back unchanged, which drops those of former
    // domains and those not in reduced form. The memory itself isn't altered.
    remembered: (suffix) => pathList(memory[`${key}.${suffix}`]).filter((path) => path !== "" && pathOf(path) === path),
  }
}

/** What to remember of the client's open pages; `first` also keeps those of the session before. */
export const rememberedPages = (memory: Memory, place: Place, known: Known, first: boolean): MemoryChanges => {
  const { key, open } = clientPages(memory, place, known)
  if (memory[`${key}.pause`] !== undefined) return {}
  // Taken before the new `open` replaces it; with `first` this becomes `previous`, the last trace
  // of the session before.
  const before = memory[`${key}.open`]
  const previous = first && before !== undefined ? { [`${key}.previous`]: before } : {}
  // Without an open page of the client the stored lists stay as they are instead of being emptied.
  if (open.length === 0) return previous
  const paths = open.map(({ path }) => path)
  const active = open.filter(({ id }) => id === place.tab).map(({ path }) => path)
  // The shown page comes first, then the older ones, then the other open pages, so with a full
  // list of 20 it is those at the end that fall out.
  const session = [...active, ...pathList(memory[`${key}.session`]), ...paths]
  return {
    ...previous,
    [`${key}.open`]: JSON.stringify(firstOf(paths)),
    [`${key}.session`]: JSON.stringify(firstOf(session)),
  }
}

export type Backup = Domains & { readonly paths: ReadonlyArray<string> }

const FORMAT = "ferrune-workspace-1"

export const backupText = (scope: string, { production, staging, paths }: Backup): string =>
  JSON.stringify({ format: FORMAT, scope, production, staging, paths })

/** Reads a saved copy of this very workspace, or gives nothing. */
export const readBackup = (text: string, scope: string): Backup | undefined => {
  // Typed as unknown because the text may be any JSON. `null` parses too, hence the `?.` at the
  // first test.
  let copy: Partial<Record<"format" | "scope" | "production" | "staging" | "paths", unknown>> | null
  try {
    copy = JSON.parse(text)
  } catch {
    return undefined
  }
  if (copy?.format !== FORMAT || copy.scope !== scope) return undefined
  const { production, staging, paths } = copy
  if (typeof production !== "string" || typeof staging !== "string" || !Array.isArray(paths)) return undefined
  const domains = { production, staging }
  // Both domains must already be in the form that `httpsOrigin` gives, and staging needs a
  // production domain that differs from it. A single bad path refuses the whole copy, so a restore
  // is never partial.
  const isSound =
    [production, staging].every((origin) => httpsOrigin(origin) === origin) &&
    (staging === "" || (production !== "" && staging !== production)) &&
    paths.length <= MOST &&
    paths.every((path) => typeof path === "string" && path !== "" && clientPath(path, scope, domains) === path)
  return isSound ? { ...domains, paths } : undefined
}
