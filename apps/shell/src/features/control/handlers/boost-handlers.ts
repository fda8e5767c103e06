/*
 * Lists, saves and deletes boosts for agents, each after entering through the road and making sure
 * that no private profile is on screen. Saving and deleting ask twice at most: first whether the
 * agent may use the site, then about the boost itself. Both questions run through inProfile, which
 * stops the request if another profile came on screen meanwhile. Saving also merges the change
 * anew after the last question, so that it doesn't overwrite newer edits with the proposal.
 */
import { type ControlError, fail } from "@ferrune/control"
import { type Boost, boostHostOf, boostJsOf, changedBoost, isBoostableHost } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Handlers, Means } from "./handler.ts"

/**
 * Limits each piece of code that an agent hands in, since the question prints it in full: 3,000
 * characters pass, 3,001 are refused before anything is asked.
 */
const CODE_SHOWN = 3_000

/** The host of a site that is given as one, or as an address on it. */
const boostSiteOf = (site: string): string | null => boostHostOf(site.includes("://") ? site : `https://${site}`)

/**
 * Builds the text under the question. Settings at their default give false and are filtered out,
 * so a boost that changes nothing shows just the line with its host.
 */
const boostDetail = ({ host, enabled, font, colors, tint, zaps, css, js }: Boost): string =>
  [
    `For ${host} and its subdomains${enabled ? "" : ", turned off"}.`,
    font !== "Original" && `Font: ${font}.`,
    colors !== "Original" && `Colours: ${colors}.`,
    tint !== "None" && `Tint: ${tint}.`,
    zaps.length > 0 && `Hides: ${zaps.join(", ")}`,
    css.trim() !== "" && `CSS:\n${css.trim()}`,
    js.trim() !== "" && `JavaScript it runs in every page of the site:\n${js.trim()}`,
  ]
    .filter((line) => typeof line === "string")
    .join("\n\n")

/** Requests about the boosts of the profile on screen. */
export const boostHandlers = ({ browser, approvals, road }: Means) => {
  const savedFor = (host: string | null) => browser.boosts().find((boost) => boost.host === host)

  /** A profile that was turned to meanwhile has boosts of its own. */
  const inProfile = Effect.fnUntraced(function* (
    questions: Effect.Effect<void, ControlError>,
  ): Effect.fn.Return<void, ControlError> {
    // Sessions are compared by identity: if the one after the questions is another object, the
    // answer was given for another profile's boosts.
    const session = browser.session()
    yield* questions
    if (browser.session() !== session)
      return yield* fail("NotAvailable", "The profile changed during approval. Try again.")
  })

  return {
    boost_list: Effect.fnUntraced(function* (_, client) {
      yield* road.enterBrowser(client, "boost_list")
      yield* road.outsidePrivate
      return browser.boosts()
    }),

    boost_save: Effect.fnUntraced(function* ({ site, ...change }, client) {
      yield* road.enterBrowser(client, "boost_save")
      yield* road.outsidePrivate
      const host = boostSiteOf(site)
      if (host === null || !isBoostableHost(host))
        return yield* fail("Invalid", `${site} is not a site that can be boosted`)
      if ([change.js, change.css].some((code) => (code?.length ?? 0) > CODE_SHOWN))
        return yield* fail("Invalid", `A boost's CSS and JavaScript may be ${CODE_SHOWN} characters each`)
      yield* inProfile(approvals.guardDomain(host))
      // Read after the domain question, so that the proposal starts from the boost as it is by
      // then.
      const proposed = changedBoost(browser.boostForHost(host), change)
      const before = savedFor(host)
      const script = boostJsOf(proposed)
      // New JavaScript needs an answer of its own each time. With "old()" saved, a change of CSS
      // alone keeps the script and may be covered by an earlier answer, while "steal()" differs
      // and sets onceOnly.
      const question = {
        kind: "boosts",
        message: before ? `Let an agent change your boost for ${host}?` : `Let an agent boost ${host}?`,
        detail: boostDetail(proposed),
        onceOnly: script !== "" && script !== boostJsOf(before),
      }
      yield* inProfile(approvals.approve(question))
      // The user may have changed other fields meanwhile, though never the script that was shown.
      const now = changedBoost(browser.boostForHost(host), change)
      if (boostJsOf(now) !== script) return yield* fail("NotAvailable", "The boost changed during approval. Try again.")
      browser.saveBoost(now)
      return now
    }),

    boost_delete: Effect.fnUntraced(function* ({ site }, client) {
      yield* road.enterBrowser(client, "boost_delete")
      yield* road.outsidePrivate
      const boost = savedFor(boostSiteOf(site))
      if (boost === undefined) return yield* fail("NotAvailable", `No boost for ${site}`)
      yield* inProfile(approvals.guardSite(`https://${boost.host}/`))
      const message = `Delete your boost for ${boost.host}?`
      yield* inProfile(approvals.approve({ kind: "boosts", message, detail: boostDetail(boost) }))
      browser.deleteBoost(boost.id)
    }),
  } satisfies Partial<Handlers>
}
