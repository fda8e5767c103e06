/*
 * Answers permission requests from a profile's decisions and the tab's one-time grants, and holds
 * those that need the user. A request passes through `ask`, which responds at once or adds a
 * prompt; `answer` records the user's choice, and `settle` then judges each held request again, so
 * that one choice may release several. Changes to decisions go through `save`, which also stores
 * them and tells the session. The prompts end with `showNext`, so that the overlay fits what is
 * still held.
 */
import type { PermissionCheck, PermissionRequest } from "@ferrune/engine"
import type { AppLink, PermissionPrompt, PromptAnswer, PromptId, SitePermission, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { sitePermissionsFile } from "../../core/profiles/profile-files.ts"
import { encodeDecisions, originOf, undecided, verdictFor, withAnswer } from "../../core/profiles/site-permissions.ts"
import type { ProfileRecord, SitePermissionDecision, TabRecord } from "../../core/state/records.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { makePrompts } from "./held-prompts.ts"
import type { Around } from "./permissions.ts"

interface Asked {
  readonly tab: TabId | undefined
  readonly origin: string | null
  readonly permissions: ReadonlyArray<SitePermission>
  readonly link: AppLink | null
}

/** Letting a site open one application says nothing of the others. */
const grantScope = (origin: string, link: AppLink | null) => (link === null ? origin : `${origin} ${link.scheme}:`)

/** What sites may do, and their questions about it. `showNext` brings the question up that the user has to answer now. */
export const makePermissionPrompts = (browser: Around, showNext: () => void) => {
  const prompts = makePrompts()

  // Without a tab or an origin there is nothing a one-time grant could belong to, so only the
  // profile's decisions count.
  const grantedOnce =
    ({ tab, origin, link }: Asked) =>
    (permission: SitePermission) =>
      tab !== undefined && origin !== null && prompts.grantedOnce(tab, grantScope(origin, link), permission)

  const verdictOf = (owner: ProfileRecord, asked: Asked) =>
    verdictFor(owner.decisions, asked.origin ?? "", asked.permissions, grantedOnce(asked))

  const undecidedOf = (owner: ProfileRecord, asked: Asked & { readonly origin: string }) =>
    undecided(owner.decisions, asked.origin, asked.permissions, grantedOnce(asked))

  const settle = () => {
    prompts.settle((held) => {
      // A request whose tab is gone has no owner to judge by and is refused. "Ask" becomes
      // undefined, which keeps the request waiting.
      const owner = browser.tabs.get(held.tab)?.profile
      const verdict = owner ? verdictOf(owner, held) : "Block"
      return verdict === "Ask" ? undefined : verdict === "Allow"
    })
    showNext()
  }

  // Takes the complete new list, not an addition to the old one. The decisions must be in place
  // before `settle`, which judges the held requests by them; for a private profile they stay in
  // memory.
  const save = (decisions: ReadonlyArray<SitePermissionDecision>, owner = browser.profiles.shown) => {
    owner.decisions = decisions
    if (!owner.private) browser.write(sitePermissionsFile(owner.dir), encodeDecisions(decisions))
    owner.session.permissionsChanged?.()
    settle()
    browser.window.publish()
  }

  // A tab that is gone or has no live page gives an empty set, so none of its requests counts as
  // coming from a present frame.
  const originsIn = (tab: TabId): ReadonlySet<string | null> => {
    const record = browser.tabs.get(tab)
    const page = record && live(record)
    return new Set(page?.frames().map((frame) => originOf(frame.url())))
  }

  const dropLeftFrames = (tab: TabId) => {
    const origins = originsIn(tab)
    // Requests of other tabs and of origins still present in this one are left waiting.
    prompts.settle((held) => (held.tab === tab && !origins.has(held.origin) ? false : undefined))
    showNext()
  }

  // Null for the main frame and for a frame of the page's own site, so a prompt names an embedder
  // only when it differs from the asker.
  const embedderOf = ({ page, mainFrame }: PermissionRequest, origin: string) => {
    const embedder = mainFrame ? null : originOf(page.url())
    return embedder === origin ? null : embedder
  }

  const ask = (owner: ProfileRecord, request: PermissionRequest, respond: (granted: boolean) => void) => {
    const { permissions, link } = request
    const tab = browser.tabs.idOf(request.page)
    const origin = originOf(request.requestingUrl)
    const verdict = verdictOf(owner, { tab, origin, permissions, link })
    // Whatever can't be put to the user is answered here. A saved "Allow" holds even for a page
    // outside the tabs, while an open question is refused there, as it is without an origin or
    // while the window is torn down.
    if (verdict !== "Ask" || tab === undefined || origin === null || browser.window.tearingDown()) {
      return respond(verdict === "Allow")
    }
    const asking = undecidedOf(owner, { tab, origin, permissions, link })
    // Refused only if each open permission was dismissed before: after a dismissed Location, a
    // request for Location and Camera still brings up a prompt.
    if (asking.every((permission) => prompts.dismissed(tab, origin, permission))) return respond(false)
    prompts.add({ tab, origin, embedder: embedderOf(request, origin), permissions, link }, respond)
    showNext()
  }

  return {
    request: (owner: ProfileRecord, request: PermissionRequest): Effect.Effect<boolean> =>
      Effect.callback((resume) => ask(owner, request, (granted) => resume(Effect.succeed(granted)))),

    /** Whether the site has the permissions already, for good or in the page's tab. */
    check: (owner: ProfileRecord, { page, requestingOrigin, permissions }: PermissionCheck): boolean => {
      // One-time grants count only if the page is known and in a tab; otherwise the profile's
      // decisions alone decide.
      const tab = page && browser.tabs.idOf(page)
      return verdictOf(owner, { tab, origin: originOf(requestingOrigin), permissions, link: null }) === "Allow"
    },

    answer: (id: PromptId, answer: PromptAnswer) => {
      const held = prompts.get(id)
      const owner = held && browser.tabs.get(held.tab)?.profile
      if (!held || !owner) return
      // The frame may have gone elsewhere while the prompt was open. Its answer must not be stored
      // then, so its request is refused instead.
      if (!originsIn(held.tab).has(held.origin)) return dropLeftFrames(held.tab)
      // Only what is still open gets the new answer. If Camera is already allowed and Location is
      // not decided, a "Block" touches Location alone.
      const asking = undecidedOf(owner, held)
      if (answer === "Dismiss") prompts.dismiss(id)
      else if (answer === "AllowOnce") prompts.grantOnce(held.tab, grantScope(held.origin, held.link), asking)
      else save(withAnswer(owner.decisions, held.origin, asking, answer), owner)
      // A one-time grant only leaves a mark; this call finds the request allowed by it and
      // responds. After a dismissal it brings up the next question.
      settle()
    },

    save,
    settle,
    dropLeftFrames,
    prompts,
    /** What the tab's page asks now. */
    promptOf: ({ id: tab, profile: owner }: TabRecord): PermissionPrompt | null => {
      const held = prompts.first(tab)
      if (held === undefined) return null
      const { id, origin, embedder, link } = held
      // Lists only the permissions still undecided, though the held request keeps all that were
      // asked for.
      return { id, origin, embedder, permissions: undecidedOf(owner, held), link }
    },
  }
}
