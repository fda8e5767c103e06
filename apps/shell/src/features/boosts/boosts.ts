/*
 * Keeps the boosts of each profile and brings open pages in line with them. An edit from a command
 * or a zap ends in change, which replaces the profile's list, writes it to disk, updates the
 * profile's pages and publishes the window's state. Pages come in through followPage, which notes
 * their owner and treats each document that a frame navigates to. Both ways take what a frame
 * should have from changesFor, and both look for frames that need darkening because they have no
 * ground of their own.
 */
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { type Frame, forEachEvent, type Page } from "@ferrune/engine"
import {
  type Boost,
  type BoostChange,
  BoostId,
  boostFor,
  boostHostFor,
  changedBoost,
  emptyBoost,
  type ModView,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { loadSaved } from "../../core/storage/saved-file.ts"
import { closeRemovedDialogs } from "./removed-dialogs.ts"
import { savedBoosts } from "./saved-boosts.ts"
import { isSeeThrough } from "./see-through.ts"
import { isDark, siteChanges } from "./site-changes.ts"
import { makeSiteDocuments } from "./site-documents.ts"
import { makeZapping } from "./zapping.ts"

const newBoost = (host: string) => emptyBoost(BoostId.make(randomUUID().slice(0, 8)), host)

/**
 * A boost with a known id takes the old one's place, so the order stays; another goes to the end.
 * With a and b saved, a changed a gives a, b and a new c gives a, b, c.
 */
const withBoost = (boosts: ReadonlyArray<Boost>, boost: Boost): ReadonlyArray<Boost> =>
  boosts.some(({ id }) => id === boost.id)
    ? boosts.map((known) => (known.id === boost.id ? boost : known))
    : [...boosts, boost]

/** The user's own look and scripts for single sites, and those that mods bring. */
export const makeBoosts = (
  browser: Pick<Cores, "overlays" | "profiles" | "runFork" | "storage" | "tabs" | "window" | "write">,
  mods: (profile: ProfileRecord) => ReadonlyArray<ModView>,
) => {
  const { runFork } = browser
  const shownProfile = () => browser.profiles.shown
  const documents = makeSiteDocuments()
  const owners = new Map<Page, ProfileRecord>()
  // Holds documents, not frames: a frame that moves on to another document has to be looked at
  // again, and the weak set lets go of documents that are gone.
  const seeThrough = new WeakSet<object>()
  const zapping = makeZapping()

  // Addresses and the see-through mark are read when the inner function is called, so one made
  // before a document is parsed still gives the present answer afterwards.
  const changesFor = (profile: ProfileRecord, page: Page) => (frame: Frame) =>
    siteChanges(
      profile.boosts,
      mods(profile),
      frame.url(),
      frame.isMain ? undefined : page.url(),
      seeThrough.has(frame.document()),
    )

  /** In a dark page, a frame without a ground of its own is turned dark too. */
  const checkGround = Effect.fnUntraced(function* (profile: ProfileRecord, page: Page, frame: Frame) {
    const document = frame.document()
    if (frame.isMain || seeThrough.has(document) || !isDark(boostFor(profile.boosts, page.url()))) return
    // The answer may take until the document has loaded. If the frame holds another document by
    // then, the answer is about the old one and is dropped.
    if (!(yield* isSeeThrough(frame)) || frame.document() !== document) return
    // Has to come before changesFor is called below, which reads this mark to decide on dark
    // colors.
    seeThrough.add(document)
    yield* documents.update(frame, changesFor(profile, page)(frame)).apply
  })

  /** An outdated page on screen loads anew at once, unless that would lose what the user does there. */
  const updatePages = (profile: ProfileRecord) => {
    for (const [page, owner] of owners) {
      if (owner !== profile) continue
      const changesOf = changesFor(profile, page)
      const updates = page.frames().map((frame) => documents.update(frame, changesOf(frame)))
      for (const { apply } of updates) runFork(apply)
      // The main page may have turned dark just now, so frames that needed no look before may need
      // one.
      for (const frame of page.frames()) runFork(checkGround(profile, page, frame))
      const isOutdated = updates.some((update) => update.isOutdated)
      // Outdated means that a script which ran is no longer wanted. Pages out of view get their
      // new styles but keep such scripts until they next load. A page without isInUse counts as
      // not in use.
      if (isOutdated && page === browser.tabs.activePage() && !page.isInUse?.()) page.reload()
    }
  }

  const change = (profile: ProfileRecord, boosts: ReadonlyArray<Boost>) => {
    // Set first, since updatePages works out the changes from the profile's list. A private
    // profile's boosts stay in memory only.
    profile.boosts = boosts
    if (!profile.private) browser.write(join(profile.dir, savedBoosts.name), savedBoosts.write(boosts))
    updatePages(profile)
    browser.window.publish()
  }

  const saveBoost = (boost: Boost, profile = shownProfile()) => change(profile, withBoost(profile.boosts, boost))

  const changeBoost = (id: BoostId, changes: BoostChange) => {
    const boost = shownProfile().boosts.find((known) => known.id === id)
    if (boost !== undefined) saveBoost(changedBoost(boost, changes))
  }

  const deleteBoost = (id: BoostId) => {
    const profile = shownProfile()
    const others = profile.boosts.filter((boost) => boost.id !== id)
    if (others.length < profile.boosts.length) change(profile, others)
  }

  const boostForHost = (host: string) => shownProfile().boosts.find((boost) => boost.host === host) ?? newBoost(host)

  /** The boost that covers a page, or a new one that isn't saved yet. */
  const boostOf = (page: Page, profile: ProfileRecord) => {
    const host = boostHostFor(page.url())
    return host === null ? undefined : (boostFor(profile.boosts, page.url()) ?? newBoost(host))
  }

  const zap = (page: Page, profile: ProfileRecord, selector: string) => {
    const boost = boostOf(page, profile)
    if (boost === undefined) return
    const zaps = boost.zaps.includes(selector) ? boost.zaps : [...boost.zaps, selector]
    // Switched on as well, because a boost that is off gives no styles and the zapped element
    // would come back.
    saveBoost({ ...boost, enabled: true, zaps }, profile)
  }

  return {
    commands: {
      CreateBoost: () => {
        const page = browser.tabs.activePage()
        const boost = page && boostOf(page, shownProfile())
        if (boost !== undefined) saveBoost(boost)
      },
      ChangeBoost: ({ id, change }) => changeBoost(id, change),
      DeleteBoost: ({ id }) => deleteBoost(id),
      ZapElements: () => {
        const page = browser.tabs.activePage()
        if (page === undefined || boostHostFor(page.url()) === null) return
        // Held for the whole picking, so later zaps still go to this profile even if another one
        // is shown meanwhile.
        const profile = shownProfile()
        browser.overlays.close()
        page.focus()
        runFork(zapping.start(page, (selector) => zap(page, profile, selector)))
      },
    },

    pageKey: ({ view }, key) => {
      // Escape is taken only while this page is being picked from; otherwise the answer is false.
      if (key !== "Escape" || view === null || !zapping.isOn(view.page)) return false
      runFork(zapping.stop(view.page))
      return true
    },

    startProfile: Effect.fnUntraced(function* (profile: ProfileRecord) {
      if (!profile.private) profile.boosts = yield* loadSaved(browser.storage, profile.dir, savedBoosts)
    }),

    followPage: Effect.fnUntraced(function* (page: Page, profile: ProfileRecord) {
      const arrive = Effect.fnUntraced(function* (frame: Frame) {
        yield* documents.arrive(frame, changesFor(profile, page))
        yield* checkGround(profile, page, frame)
        // Comes after arrive, which has put the styles in place by then: only dialogs that they
        // hide are to be closed.
        if (frame.isMain && boostFor(profile.boosts, frame.url())?.zaps.length) yield* closeRemovedDialogs(page)
      })
      owners.set(page, profile)
      yield* forEachEvent(
        page.events,
        (event) =>
          event._tag === "FrameNavigated" && event.frame !== undefined
            ? Effect.forkChild(arrive(event.frame))
            : Effect.void,
        "A boosted page's event",
      )
      owners.delete(page)
    }),

    updatePages,
    saveBoost,
    deleteBoost,
    boostForHost,
  } satisfies Feature & Record<string, unknown>
}

export type Boosts = ReturnType<typeof makeBoosts>
