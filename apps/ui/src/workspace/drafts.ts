import { command } from "@ferrune/interface/runtime"
import type { Place } from "./place.ts"

type Owner = Pick<Place, "profile">

/**
 * What the user of a profile has typed into a form, until it is sent or cleared. The form goes whenever the page beside it has
 * another address; the words stay, though never on the disk.
 */
export const draftsOf = <Draft>(name: string) => {
  const drafts = new Map<string, Draft>()
  const find = ({ profile }: Owner): Draft | undefined => drafts.get(profile)
  const put = ({ profile }: Owner, draft: Draft | undefined): void => {
    if (draft === undefined) drafts.delete(profile)
    else drafts.set(profile, draft)
  }
  const Keep = command(`workspace/Keep${name}`, {
    run: ({ profile, draft }: Owner & { readonly draft: Draft | undefined }) => put({ profile }, draft),
  })
  return { find, put, keep: ({ profile }: Owner, draft: Draft | undefined) => Keep({ profile, draft }) }
}

/** What was begun about a page: it comes up in its own tab only, and goes with that. */
export const pageDraftsOf = <Draft>(name: string) => {
  const drafts = draftsOf<ReadonlyMap<string, Draft>>(name)
  const find = (place: Place): Draft | undefined => drafts.find(place)?.get(place.tab)
  const keep = (place: Place, draft: Draft | undefined) => {
    const isOpen = ([tab]: readonly [string, Draft]) => place.tabs.some(({ id }) => id === tab)
    const kept = new Map([...(drafts.find(place) ?? [])].filter(isOpen))
    kept.delete(place.tab)
    return drafts.keep(place, draft === undefined ? kept : kept.set(place.tab, draft))
  }
  return { find, keep }
}
