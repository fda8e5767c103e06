/*
 * Keeps each waiting sign-in together with the callback that ends it, in a map whose order is that
 * of arrival. A sign-in enters through add, is found by tab through first, and leaves through
 * answer, which forget also uses to cancel whatever a tab still has waiting.
 */
import type { Credentials } from "@ferrune/engine"
import { SignInId, type TabId } from "@ferrune/protocol"

export interface SignIn {
  readonly tab: TabId
  readonly host: string
  readonly realm: string
  readonly proxy: boolean
}

/** Called without arguments to cancel the sign-in. */
type Respond = (username?: string, password?: string) => void

interface HeldSignIn extends SignIn {
  readonly id: SignInId
  readonly respond: Respond
}

/** The servers' and proxies' questions for a name and password that wait for the user. */
export const makeSignIns = () => {
  const held = new Map<SignInId, HeldSignIn>()
  let lastId = 0

  const answer = (id: SignInId, credentials: Credentials | null): void => {
    const signIn = held.get(id)
    if (signIn === undefined) return
    // Taken out before respond runs, so a second answer for the same id returns above.
    held.delete(id)
    if (credentials === null) signIn.respond()
    else signIn.respond(credentials.username, credentials.password)
  }

  return {
    add: (signIn: SignIn, respond: Respond): HeldSignIn => {
      const added = { ...signIn, id: SignInId.make(String(++lastId)), respond }
      held.set(added.id, added)
      return added
    },
    first: (tab: TabId): HeldSignIn | undefined => held.values().find((signIn) => signIn.tab === tab),
    answer,
    forget: (tab: TabId): void => {
      // Loops over a copy, because answer deletes from the map on the way.
      for (const { id, tab: owner } of [...held.values()]) if (owner === tab) answer(id, null)
    },
  }
}
