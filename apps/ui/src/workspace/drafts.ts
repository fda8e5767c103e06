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
