import { SessionFailed } from "@ferrune/engine"
import { Channel } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { hearMainDocument } from "../../core/state/channels.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"
import { makeCurrentWorkspace } from "./current-workspace.ts"
import type { FetchForProfile } from "./service-call.ts"
import { makeWorkspace } from "./workspace.ts"

type Around = Pick<Cores, "overlays" | "profiles" | "runFork" | "tabs" | "uiHost" | "window">

/** Requests with the profile's own cookies. A service whose address isn't set can't be reached. */
export const serviceFetchOf =
  (browser: Around): FetchForProfile =>
  (id, url, options) =>
    URL.canParse(url)
      ? (browser.profiles.get(id) ?? browser.profiles.shown).session.fetch(url, options)
      : Effect.fail(new SessionFailed({ cause: new Error("The service has no address") }))

export const currentWorkspaceOf = (browser: Around): (() => string) => {
  const current = makeCurrentWorkspace()
  return () => {
    const profile = browser.profiles.shown
    const shown = browser.tabs.active()
    return current({
      id: profile.id,
      private: profile.private,
      shown: shown ? urlOf(shown) : "",
      all: () => [...browser.tabs.all.values()].filter((tab) => tab.profile === profile).map(urlOf),
    })
  }
}

export const workspaceOf = (browser: Around, current: () => string) => {
  const workspace = makeWorkspace({
    fetch: serviceFetchOf(browser),
    shownProfile: () => browser.profiles.shown,
    current,
    tearingDown: browser.window.tearingDown,
    openProfileSettings: () => browser.overlays.open({ _tag: "Settings", section: "Profiles" }),
    newProfile: browser.profiles.openNew,
    reply: (reply) => browser.window.ui.page.send(Channel.workspaceReply, reply),
    runFork: browser.runFork,
  })
  hearMainDocument(browser, Channel.workspace, workspace.answer)
  return workspace
}
