/*
 * Decides what pages may do, either at once from saved decisions and one-time grants or later
 * through a prompt. A request still undecided is held in the shared `prompts` store with its
 * callback. Whatever changes the picture (an answer, a new decision, a frame that left) makes a
 * pass over the held requests that answers those it can. `syncPrompt` follows each pass and fits
 * the overlay to what still waits for the shown tab.
 */
import type { PermissionRequest } from "@ferrune/engine"
import type { AppLink, SitePermission, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import { encodeDecisions, originOf, undecided, verdictFor, withAnswer } from "../pages/site-permissions.ts"
import { sitePermissionsFile } from "../profiles/profile-files.ts"
import { live } from "./browser-model.ts"
import type { BrowserContext } from "./context.ts"
import type { PromptOperations } from "./operations.ts"
import type { ProfileRecord } from "./records.ts"

type PermissionPrompts = Pick<
  PromptOperations,
  | "requestPermission"
  | "checkPermission"
  | "answerPrompt"
  | "settlePrompts"
  | "syncPrompt"
  | "dropLeftFrames"
  | "savePermissions"
>

interface Asked {
  readonly tab: TabId | undefined
  readonly origin: string | null
  readonly permissions: ReadonlyArray<SitePermission>
  readonly link: AppLink | null
}

/** Letting a site open one application says nothing of the others. */
const grantScope = (origin: string, link: AppLink | null) => (link === null ? origin : `${origin} ${link.scheme}:`)

export const makePermissionPrompts = (browser: BrowserContext): PermissionPrompts => {
  const { prompts, signIns } = browser

  const grantedOnce =
    ({ tab, origin, link }: Asked) =>
    (permission: SitePermission) =>
      tab !== undefined && origin !== null && prompts.grantedOnce(tab, grantScope(origin, link), permission)

  const verdictOf = (owner: ProfileRecord, asked: Asked) =>
    asked.permissions.length === 0
      ? "Block"
      : verdictFor(owner.decisions, asked.origin ?? "", asked.permissions, grantedOnce(asked))

  const undecidedOf = (owner: ProfileRecord, asked: Asked & { readonly origin: string }) =>
    undecided(owner.decisions, asked.origin, asked.permissions, grantedOnce(asked))

  // A sign-in goes before a permission prompt and may take its place; any other open overlay is
  // left alone. An overlay of either kind closes once nothing of its kind waits for the shown tab.
  const syncPrompt = () => {
    if (browser.tearingDown()) return
    const shown = browser.profile.activeTabId
    const signsIn = shown !== null && signIns.first(shown) !== undefined
    const asks = shown !== null && prompts.first(shown) !== undefined
    const open = browser.overlay?._tag
    if (signsIn && (open === undefined || open === "PermissionPrompt")) browser.openOverlay({ _tag: "SignIn" })
    else if (asks && open === undefined) browser.openOverlay({ _tag: "PermissionPrompt" }, false)
    else if ((open === "SignIn" && !signsIn) || (open === "PermissionPrompt" && !asks)) browser.closeOverlay()
    else browser.publish()
  }

  const settlePrompts = () => {
    // Returning undefined keeps a request held, true or false answers it. A request whose tab is
    // gone counts as blocked.
    prompts.settle((held) => {
      const owner = browser.tabs.get(held.tab)?.profile
      const verdict = owner ? verdictOf(owner, held) : "Block"
      return verdict === "Ask" ? undefined : verdict === "Allow"
    })
    syncPrompt()
  }

  const savePermissions: PermissionPrompts["savePermissions"] = (decisions, owner = browser.profile) => {
    // Set before `settlePrompts`, which judges the held requests by the owner's decisions.
    owner.decisions = decisions
    if (!owner.private) browser.write(sitePermissionsFile(owner.dir), encodeDecisions(decisions))
    owner.session.permissionsChanged?.()
    settlePrompts()
    browser.publish()
  }

  // A tab without a live page gives an empty set, so `dropLeftFrames` then refuses all that the
  // tab still asks.
  const originsIn = (tab: TabId): ReadonlySet<string | null> => {
    const record = browser.tabs.get(tab)
    const page = record && live(record)
    return new Set(page?.frames().map((frame) => originOf(frame.url())))
  }

  const dropLeftFrames = (tab: TabId) => {
    const origins = originsIn(tab)
    prompts.settle((held) => (held.tab === tab && !origins.has(held.origin) ? false : undefined))
    syncPrompt()
  }

  const embedderOf = ({ page, mainFrame }: PermissionRequest, origin: string) => {
    const embedder = mainFrame ? null : originOf(page.url())
    return embedder === origin ? null : embedder
  }

  const ask = (owner: ProfileRecord, request: PermissionRequest, respond: (granted: boolean) => void) => {
    const { permissions, link } = request
    const tab = browser.tabIdOf(request.page)
    const origin = originOf(request.requestingUrl)
    const verdict = verdictOf(owner, { tab, origin, permissions, link })
    // An undecided request that can't be shown to anyone ends here too, and as its verdict is
    // "Ask" it is refused.
    if (verdict !== "Ask" || tab === undefined || origin === null || browser.tearingDown()) {
      return respond(verdict === "Allow")
    }
    const asking = undecidedOf(owner, { tab, origin, permissions, link })
    // One permission that was not dismissed is enough to ask again.
    if (asking.every((permission) => prompts.dismissed(tab, origin, permission))) return respond(false)
    prompts.add({ tab, origin, embedder: embedderOf(request, origin), permissions, link }, respond)
    syncPrompt()
  }

  return {
    requestPermission: (owner, request) =>
      Effect.callback((resume) => ask(owner, request, (granted) => resume(Effect.succeed(granted)))),

    // Answers on the spot and never prompts, so an undecided permission counts as not granted.
    checkPermission: (owner, { page, requestingOrigin, permissions }) => {
      const tab = page && browser.tabIdOf(page)
      return verdictOf(owner, { tab, origin: originOf(requestingOrigin), permissions, link: null }) === "Allow"
    },

    answerPrompt: (id, answer) => {
      const held = prompts.get(id)
      const owner = held && browser.tabs.get(held.tab)?.profile
      if (!held || !owner) return
      // The asking frame may have navigated away while the prompt was open; its answer is then
      // dropped, not saved.
      if (!originsIn(held.tab).has(held.origin)) return dropLeftFrames(held.tab)
      // Worked out anew, so that the answer covers just what is still open and leaves earlier
      // decisions as they are.
      const asking = undecidedOf(owner, held)
      if (answer === "Dismiss") prompts.dismiss(id)
      else if (answer === "AllowOnce") prompts.grantOnce(held.tab, grantScope(held.origin, held.link), asking)
      else savePermissions(withAnswer(owner.decisions, held.origin, asking, answer), owner)
      // A one-time grant changes no decision, so this pass is what lets the held request through.
      settlePrompts()
    },

    settlePrompts,
    syncPrompt,
    dropLeftFrames,
    savePermissions,
  }
}
