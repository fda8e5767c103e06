import { join } from "node:path"
import { atLeastLevel, type ExtensionLog, fail, hostOf, isPasswordManager } from "@ferrune/control"
import { extensionIdOf } from "@ferrune/protocol"
import { Cause, Effect, Exit } from "effect"
import { refuseHeld } from "../waiting-pages.ts"
import type { Handlers, Means } from "./handler.ts"

const GONE_WITHIN_MS = 5_000
const CHECK_MS = 50

/** Requests about what the user decides for sites, about extensions and about downloads. */
export const siteHandlers = ({ browser, popups, approvals, road, desktop }: Means) => {
  const find = (id: string) => browser.agentState().extensions.find((known) => known.id === id)
  const installed = (id: string) =>
    Effect.suspend(() => {
      const extension = find(id)
      return extension ? Effect.succeed(extension) : Effect.fail(fail("NotAvailable", `No extension ${id}`))
    })

  const guardLogs = (id: string) => {
    const message = "Let an agent read your password manager's logs?"
    const detail = "What it logged may name the sites you use and the items in your vault."
    return isPasswordManager(id) ? approvals.approve({ kind: `site:extension:${id}`, message, detail }) : Effect.void
  }

  return {
    site_permission: Effect.fnUntraced(function* ({ tab: asked, permission, setting }, client) {
      const tab = yield* road.enter(client, "site_permission", asked)
      const page = yield* road.tabContents(tab)
      if (setting === "Allow") {
        const message = `Allow this site to use the ${permission.toLowerCase()}?`
        yield* road.approveOn(tab, { kind: "permissions", message, detail: (site) => `For ${hostOf(site)}` })
      }
      browser.setSitePermission(permission, setting, page)
    }),

    site_mute: Effect.fnUntraced(function* ({ tab: asked, muted }, client) {
      const tab = yield* road.enter(client, "site_mute", asked)
      browser.setSiteMuted(yield* road.tabContents(tab), muted)
    }),

    site_zoom: Effect.fnUntraced(function* ({ tab: asked, direction }, client) {
      const tab = yield* road.enter(client, "site_zoom", asked)
      browser.zoomSite(direction, yield* road.tabContents(tab))
    }),

    site_clear_data: Effect.fnUntraced(function* ({ tab: asked }, client) {
      const tab = yield* road.enter(client, "site_clear_data", asked)
      const page = yield* road.tabContents(tab)
      const detail = (site: string) => `It signs you out of ${hostOf(site)}.`
      // It loads anew for that.
      const refused = refuseHeld(browser, [tab])
      yield* refused
      yield* road.approveOn(tab, { kind: "clear-data", message: "Clear this site's cookies and data?", detail })
      yield* refused
      yield* browser.clearSiteData(page)
      page.noteProgram?.()
    }),

    extension_install: Effect.fnUntraced(function* ({ id: asked }, client) {
      yield* road.enterBrowser(client, "extension_install")
      yield* road.outsidePrivate
      const id = extensionIdOf(asked)
      if (id === null) {
        const hint = "give the id or the address that it has in the Chrome Web Store"
        return yield* fail("Invalid", `${JSON.stringify(asked.slice(0, 100))} names no extension: ${hint}`)
      }
      if (find(id) !== undefined) return
      const detail = `Chrome Web Store id ${id}`
      yield* approvals.approve({ kind: "extensions", message: "Install an extension?", detail })
      yield* road.outsidePrivate
      const installation = yield* Effect.exit(browser.installExtension(id))
      if (Exit.isSuccess(installation)) {
        if (installation.value) return
        return yield* fail("Denied", `The user did not install ${id}`)
      }
      const failure = Cause.squash(installation.cause)
      const cause = (failure as { readonly cause?: unknown }).cause ?? failure
      return yield* fail("PageError", `Could not install ${id}: ${cause instanceof Error ? cause.message : cause}`)
    }),

    extension_uninstall: Effect.fnUntraced(function* ({ id }, client) {
      yield* road.enterBrowser(client, "extension_uninstall")
      yield* road.outsidePrivate
      const { name } = yield* installed(id)
      yield* approvals.approve({ kind: "extensions", message: `Remove ${name}?`, detail: `Extension ${id}` })
      // The user may have turned to another profile meanwhile, which has extensions of its own.
      yield* road.outsidePrivate
      yield* installed(id)
      browser.uninstallExtension(id)
      for (let waited = 0; waited < GONE_WITHIN_MS && find(id) !== undefined; waited += CHECK_MS)
        yield* Effect.sleep(CHECK_MS)
    }),

    extension_pin: Effect.fnUntraced(function* ({ id, pinned }, client) {
      yield* road.enterBrowser(client, "extension_pin")
      yield* road.outsidePrivate
      yield* installed(id)
      browser.setExtensionPinned(id, pinned)
    }),

    extension_popup: Effect.fnUntraced(function* ({ id }, client) {
      yield* road.enterBrowser(client, "extension_popup")
      yield* road.outsidePrivate
      yield* approvals.guardExtension(id)
      yield* road.whenKeysRest
      yield* road.outsidePrivate
      const popup = yield* popups.open(id)
      yield* road.drive(popup.tab)
      return popup
    }),

    extension_popups: (_, client) => Effect.map(road.enterBrowser(client, "extension_popups"), popups.list),

    extension_popup_close: Effect.fnUntraced(function* ({ tab }, client) {
      yield* road.enterBrowser(client, "extension_popup_close")
      if (popups.pageOf(tab) === undefined) return yield* fail("NoSuchTab", `No extension popup ${tab}`)
      yield* road.release(tab)
      road.publishAgents()
    }),

    extension_logs: Effect.fnUntraced(function* ({ id, since = 0, level = "debug" }, client) {
      yield* road.enterBrowser(client, "extension_logs")
      yield* road.outsidePrivate
      yield* installed(id)
      yield* guardLogs(id)
      yield* road.outsidePrivate
      return browser
        .extensionLogs(id, since)
        .filter((entry) => atLeastLevel(entry.level, level))
        .map(({ sequence, ...entry }): ExtensionLog => ({ seq: sequence, ...entry }))
    }),

    downloads: Effect.fnUntraced(function* (_, client) {
      yield* road.enterBrowser(client, "downloads")
      const folder = desktop.path("downloads")
      return browser.agentState().downloads.map((download) => ({ ...download, path: join(folder, download.name) }))
    }),
  } satisfies Partial<Handlers>
}
