import { Channel, manageOrigin } from "@ferrune/protocol"
import type { BrowserContext } from "../../core/context.ts"
import { hearMainDocument } from "../../core/state/channels.ts"
import { urlOf } from "../../core/tabs/browser-model.ts"
import { makeCurrentWorkspace } from "./current-workspace.ts"
import type { FetchForProfile } from "./service-call.ts"
import { makeWorkspace } from "./workspace.ts"

/** Requests with the profile's own cookies, or nothing while the service has no address. */
export const serviceFetchOf = (browser: BrowserContext, address: string): FetchForProfile | undefined =>
  address === ""
    ? undefined
    : (id, url, options) => (browser.profileOf(id) ?? browser.profile).session.fetch(url, options)

export const currentWorkspaceOf = (browser: BrowserContext): (() => string) => {
  const current = makeCurrentWorkspace()
  return () => {
    const { profile } = browser
    const shown = browser.shownTab()
    return current({
      id: profile.id,
      private: profile.private,
      shown: shown ? urlOf(shown) : "",
      all: () => [...browser.tabs.values()].filter((tab) => tab.profile === profile).map(urlOf),
    })
  }
}

export const workspaceOf = (browser: BrowserContext, current: () => string) => {
  const workspace = makeWorkspace({
    fetch: serviceFetchOf(browser, manageOrigin),
    shownProfile: () => browser.profile,
    current,
    tearingDown: browser.tearingDown,
    openProfileSettings: () => browser.overlays.open({ _tag: "Settings", section: "Profiles" }),
    newProfile: browser.newProfile,
    reply: (reply) => browser.ui.page.send(Channel.workspaceReply, reply),
    runFork: browser.runFork,
  })
  hearMainDocument(browser, Channel.workspace, workspace.answer)
  return workspace
}
