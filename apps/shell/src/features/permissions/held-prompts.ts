/*
 * Holds permission requests until somebody decides on them, and remembers per tab what was granted
 * once or dismissed. A request comes in through `add` with a callback, and leaves through
 * `settle`, `dismiss` or `forget`, which call back with the result. Nothing here judges a request:
 * the rule is passed to `settle` from outside.
 */
import { type AppLink, PromptId, type SitePermission, type TabId } from "@ferrune/protocol"

interface PromptRequest {
  readonly tab: TabId
  readonly origin: string
  /** The site that embeds the asking frame, when it is another one. */
  readonly embedder: string | null
  readonly permissions: ReadonlyArray<SitePermission>
  readonly link: AppLink | null
}

type Respond = (granted: boolean) => void

interface HeldPrompt extends PromptRequest {
  readonly id: PromptId
  readonly respond: ReadonlyArray<Respond>
}

/**
 * Order doesn't matter: Camera and Microphone equal Microphone and Camera, since the lengths agree
 * and each permission is found in the other list. The embedder is not compared.
 */
const asksTheSame = (one: PromptRequest, other: PromptRequest) =>
  one.tab === other.tab &&
  one.origin === other.origin &&
  one.link?.scheme === other.link?.scheme &&
  one.permissions.length === other.permissions.length &&
  one.permissions.every((permission) => other.permissions.includes(permission))

/** Pairs of site and permission, kept for each tab. */
const makeTabMarks = () => {
  const marks = new Map<TabId, Set<string>>()
  // JSON keeps the two parts apart, whatever characters the origin holds.
  const keyOf = (origin: string, permission: SitePermission) => JSON.stringify([origin, permission])
  return {
    add: (tab: TabId, origin: string, permissions: ReadonlyArray<SitePermission>) => {
      const known = marks.get(tab) ?? new Set()
      for (const permission of permissions) known.add(keyOf(origin, permission))
      marks.set(tab, known)
    },
    has: (tab: TabId, origin: string, permission: SitePermission) =>
      marks.get(tab)?.has(keyOf(origin, permission)) ?? false,
    forget: (tab: TabId) => void marks.delete(tab),
  }
}

/** The permission requests that wait for the user, and what was answered for one tab alone. */
export const makePrompts = () => {
  const held = new Map<PromptId, HeldPrompt & { readonly respond: Array<Respond> }>()
  const grants = makeTabMarks()
  const dismissals = makeTabMarks()
  let lastId = 0

  const answer = ({ id, respond }: HeldPrompt, granted: boolean) => {
    // Only the call that removes the request tells its callers, so none of them hears twice.
    if (held.delete(id)) for (const tell of respond) tell(granted)
  }

  /** `decide` leaves a request waiting by answering nothing. */
  const settle = (decide: (request: HeldPrompt) => boolean | undefined): void => {
    // Goes over a copy, because answering removes entries and a callback may add new ones.
    for (const request of [...held.values()]) {
      const granted = decide(request)
      if (granted !== undefined) answer(request, granted)
    }
  }

  return {
    add: (request: PromptRequest, respond: Respond): HeldPrompt => {
      const same = held.values().find((known) => asksTheSame(known, request))
      if (same !== undefined) {
        // The newcomer shares the prompt and its id, and is told together with the earlier ones.
        same.respond.push(respond)
        return same
      }
      const added = { ...request, id: PromptId.make(String(++lastId)), respond: [respond] }
      held.set(added.id, added)
      return added
    },
    // A map keeps the order of insertion, so this is the request that has waited longest in the
    // tab.
    first: (tab: TabId): HeldPrompt | undefined => held.values().find((request) => request.tab === tab),
    get: (id: PromptId): HeldPrompt | undefined => held.get(id),
    settle,
    dismiss: (id: PromptId): void => {
      const request = held.get(id)
      if (request === undefined) return
      // Marked before the refusal is passed on, so that a page that asks again at once is already
      // known as dismissed.
      dismissals.add(request.tab, request.origin, request.permissions)
      answer(request, false)
    },
    dismissed: dismissals.has,
    grantOnce: grants.add,
    grantedOnce: grants.has,
    /** Refuses what the tab still asks; the next page in it starts anew. */
    forget: (tab: TabId): void => {
      settle((request) => (request.tab === tab ? false : undefined))
      grants.forget(tab)
      dismissals.forget(tab)
    },
  }
}
