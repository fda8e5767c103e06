import type { ArcItem, ArcLibrary, ArcSelection, ArcSpace } from "@ferrune/protocol"

interface Named {
  readonly name: string
}

const plain = (name: string) => name.trim().toLowerCase()

/**
 * The profile that each space goes to, null for a new one. A space goes to the profile of its name; the first of the
 * others takes the current profile, unless another space goes there.
 */
export const spaceHomes = <Profile extends Named>(
  spaces: ReadonlyArray<ArcSpace>,
  profiles: ReadonlyArray<Profile>,
  current: Profile,
): Map<string, Profile | null> => {
  const named = new Map(
    spaces.map(({ id, title }) => [id, profiles.find(({ name }) => plain(name) === plain(title)) ?? null]),
  )
  const first = spaces.find(({ id }) => named.get(id) === null)
  if (first !== undefined && !named.values().some((home) => home === current)) named.set(first.id, current)
  return named
}

/** What of a selection is to come, in the library's order. */
export const chosenSpaces = ({ spaces }: ArcLibrary, { spaceIds }: ArcSelection): ReadonlyArray<ArcSpace> =>
  spaces.filter(({ id, pinned }) => spaceIds.includes(id) && pinned.length > 0)

interface ImportPlan {
  readonly favorites: ReadonlyArray<ArcItem>
  readonly spaces: ReadonlyArray<{ readonly id: string; readonly items: ReadonlyArray<ArcItem> }>
  readonly skipped: number
}

/** `taken` names the addresses that a space's home has; null asks for the home of the favourites. It grows. */
export const importPlan = (
  library: ArcLibrary,
  selection: ArcSelection,
  taken: (space: string | null) => Set<string>,
): ImportPlan => {
  let skipped = 0
  const fresh = (items: ReadonlyArray<ArcItem>, space: string | null) => {
    const urls = taken(space)
    return items.filter(({ url }) => {
      if (urls.has(url)) {
        skipped++
        return false
      }
      urls.add(url)
      return true
    })
  }
  const favorites = selection.favorites ? fresh(library.favorites, null) : []
  const spaces = chosenSpaces(library, selection).map(({ id, pinned }) => ({ id, items: fresh(pinned, id) }))
  return { favorites, spaces, skipped }
}
