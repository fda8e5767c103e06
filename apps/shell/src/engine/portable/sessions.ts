/*
 * Opens sessions for profiles over the transport and remembers which pages belong to each.
 * `create` records an owner under the profile and returns a session whose requests carry that
 * profile and its store. The owner's set of pages is shared state, and it is read again when the
 * scope around `create` closes. The pages are closed then, before the profile leaves the map and
 * the engine is told to retire it.
 */
import { decodeCookies, type Session, SessionFailed, type SessionOptions } from "@ferrune/engine"
import type { ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { cookiesForUrl } from "../cookies.ts"
import { noExtensions } from "./no-extensions.ts"
import { storeIdOf } from "./store-id.ts"
import type { Transport } from "./transport.ts"
import type { PortableView } from "./view.ts"

interface Owner {
  readonly store: string | null
  readonly pages: Set<PortableView>
}

const sessionOf = (transport: Transport, profile: ProfileId, store: string | null): Session => {
  const fails = Effect.mapError((cause: unknown) => new SessionFailed({ cause }))
  const whose = { id: 0, profile, store }
  const clear = (cache: boolean, origin?: string) =>
    transport.request({ op: "clear", origin, cache, ...whose }).pipe(Effect.asVoid, fails)
  return {
    profile,
    extensions: noExtensions,
    ready: Effect.void,
    clearData: (origin) => clear(false, origin),
    clearSiteData: clear(false),
    clearCache: clear(true),
    setCookie: (cookie) =>
      transport.request({ op: "setCookies", cookies: [cookie], ...whose }).pipe(Effect.asVoid, fails),
    // The request doesn't name the address: the engine returns the profile's cookies and
    // cookiesForUrl narrows them here. The error mapping comes last, so a failure to decode also
    // ends as SessionFailed.
    cookiesFor: (url) =>
      transport.request({ op: "cookies", ...whose }).pipe(
        Effect.flatMap(decodeCookies),
        Effect.map((cookies) => cookiesForUrl(cookies, url)),
        fails,
      ),
    download: () => {},
    fetch: () => Effect.fail(new SessionFailed({ cause: "Session fetch unavailable" })),
  }
}

/** The live profiles, each with its data store and its pages. */
export const makeSessions = (transport: Transport, root: string, persistent: boolean) => {
  const owners = new Map<ProfileId, Owner>()

  const end = (profile: ProfileId, { pages }: Owner) => {
    // Loops over a copy, so each page is still reached if closing one changes the set.
    for (const { view } of [...pages]) view.page.close()
    owners.delete(profile)
    transport.send({ op: "retire", id: 0, profile })
  }

  return {
    ownerOf: (profile: ProfileId) => owners.get(profile),
    create: Effect.fnUntraced(function* ({ profile, storage }: SessionOptions) {
      // Both conditions must hold for a store id. Otherwise null goes along with each request.
      const store = persistent && storage === "Persistent" ? storeIdOf(root, profile) : null
      const owner = { store, pages: new Set<PortableView>() }
      owners.set(profile, owner)
      yield* Effect.addFinalizer(() => Effect.sync(() => end(profile, owner)))
      return sessionOf(transport, profile, store)
    }),
  }
}
