import { Channel, manageOrigin } from "@ferrune/protocol"
import type { Cores } from "../../core/cores.ts"
import { hearMainDocument } from "../../core/state/channels.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"
import { makeCurrentWorkspace } from "./current-workspace.ts"
import type { FetchForProfile } from "./service-call.ts"
import { makeWorkspace } from "./workspace.ts"

type Around = Pick<Cores, "overlays" | "profiles" | "runFork" | "tabs" | "uiHost" | "window">

/** Requests with the profile's own cookies, or nothing while the service has no address. */
export const serviceFetchOf = (browser: Around, address: string): FetchForProfile | undefined =>
  address === ""
    ? undefined
    : (id, url, options) => (browser.profiles.get(id) ?? browser.profiles.shown).session.fetch(url, options)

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
    fetch: serviceFetchOf(browser, manageOrigin),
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
