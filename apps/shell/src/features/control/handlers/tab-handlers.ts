import { type AgentAction, fail, type PayloadOf } from "@ferrune/control"
import type { Page } from "@ferrune/engine"
import { ACTIONS, actionAvailable, type GroupId } from "@ferrune/protocol"
import { Effect } from "effect"
import { DEFAULT_TIMEOUT_MS } from "../../driving/page-driver.ts"
import { HELD, heldFailure, refuseHeld } from "../waiting-pages.ts"
import type { Handlers, Means } from "./handler.ts"

const LEAVES_WITHIN_MS = 1_000
const CHECK_MS = 50

const STEPS: Record<PayloadOf<"tab_history">["go"], (page: Page) => void> = {
  back: (page) => page.goBack(),
  forward: (page) => page.goForward(),
  reload: (page) => page.reload(),
  "reload-ignoring-cache": (page) => page.reloadIgnoringCache(),
}

/** Requests about tabs, their groups, and the browser's own actions. */
export const tabHandlers = ({ browser, driver, popups, road }: Means) => {
  const groupOf = (id: GroupId) => browser.agentState().groups.find((group) => group.id === id)

  const hasGroup = (group: GroupId) =>
    Effect.suspend(() =>
      browser.hasGroup(group) ? Effect.void : Effect.fail(fail("NotAvailable", `No group ${group}`)),
    )

  const open = Effect.fnUntraced(function* (
    { background, zone, group }: PayloadOf<"tab_open">,
    url: string,
    client: number,
  ) {
    const tab = browser.openTab("about:blank", background !== true, zone ?? "Today")
    if (group !== undefined) browser.addToGroup(group, [tab])
    yield* road.enter(client, "tab_open", tab).pipe(Effect.onError(() => Effect.sync(() => browser.close(tab))))
    const status = yield* road.load(tab, url, DEFAULT_TIMEOUT_MS)
    // Going back must not lead to the blank page that it was opened with.
    const page = yield* road.tabContents(tab)
    if (page.url() !== "about:blank") page.forgetHistory()
    return status
  })

  return {
    state: (_, client) => Effect.map(road.enterBrowser(client, "state"), browser.agentState),

    tab_open: Effect.fnUntraced(function* (payload, client) {
      yield* road.enterBrowser(client, "tab_open")
      yield* road.outsidePrivate
      const url = yield* road.allowedUrl(payload.url)
      if (payload.background !== true) yield* road.whenKeysRest
      if (payload.group !== undefined) yield* hasGroup(payload.group)
      yield* road.outsidePrivate
      return yield* open(payload, url, client)
    }),

    tab_select: Effect.fnUntraced(function* (payload, client) {
      const tab = yield* road.enter(client, "tab_select", payload.tab)
      yield* road.whenKeysRest
      browser.select(tab)
      return yield* driver.status(tab, driver.navigations(tab))
    }),

    tab_close: Effect.fnUntraced(function* (payload, client) {
      const tab = yield* road.enter(client, "tab_close", payload.tab)
      if (browser.hasTab(tab)) {
        yield* refuseHeld(browser, [tab])
        browser.close(tab)
      }
      yield* road.release(tab)
      road.publishAgents()
    }),

    tab_navigate: Effect.fnUntraced(function* (payload, client) {
      const tab = yield* road.enter(client, "tab_navigate", payload.tab)
      if (popups.pageOf(tab) !== undefined) {
        return yield* fail("NotAvailable", "An extension's popup shows its own pages alone: open the URL with tab_open")
      }
      const url = yield* road.allowedUrl(payload.url)
      return yield* road.load(tab, url, payload.timeout ?? DEFAULT_TIMEOUT_MS)
    }),

    tab_history: Effect.fnUntraced(function* (payload, client) {
      const tab = yield* road.enter(client, "tab_history", payload.tab)
      const before = driver.navigations(tab)
      const step = Effect.gen(function* () {
        const page = yield* road.leaving(tab)
        const url = page.url()
        STEPS[payload.go](page)
        page.noteProgram?.()
        // On a busy machine the page settles before it has left.
        const isStill = () => driver.navigations(tab) === before && page.url() === url
        for (let waited = 0; waited < LEAVES_WITHIN_MS && isStill(); waited += CHECK_MS) yield* Effect.sleep(CHECK_MS)
      })
      return yield* road.act(tab, payload.timeout ?? DEFAULT_TIMEOUT_MS, step)
    }),

    tab_move: Effect.fnUntraced(function* (payload, client) {
      const tab = yield* road.enter(client, "tab_move", payload.tab)
      browser.move(tab, payload.zone, payload.index ?? Number.POSITIVE_INFINITY)
    }),

    group_create: Effect.fnUntraced(function* ({ name, color = "Purple", tabs = [] }, client) {
      yield* road.enterBrowser(client, "group_create")
      yield* road.visibleTabs(tabs)
      const id = browser.createGroup(name, color, tabs)
      return groupOf(id) ?? { id, name, color, collapsed: false, tabs: [] }
    }),

    group_add: Effect.fnUntraced(function* ({ group, tabs }, client) {
      yield* road.enterBrowser(client, "group_add")
      yield* road.visibleTabs(tabs)
      yield* hasGroup(group)
      browser.addToGroup(group, tabs)
    }),

    group_ungroup: Effect.fnUntraced(function* ({ tabs }, client) {
      yield* road.enterBrowser(client, "group_ungroup")
      yield* road.visibleTabs(tabs)
      browser.ungroup(tabs)
    }),

    group_close: Effect.fnUntraced(function* ({ group }, client) {
      yield* road.enterBrowser(client, "group_close")
      yield* hasGroup(group)
      yield* refuseHeld(browser, groupOf(group)?.tabs ?? [])
      browser.closeGroup(group)
    }),

    action_list: Effect.fnUntraced(function* (_, client) {
      yield* road.enterBrowser(client, "action_list")
      const state = browser.agentState()
      return ACTIONS.map(
        ({ id, title, shortcut }): AgentAction => ({ id, title, shortcut, available: actionAvailable(id, state) }),
      )
    }),

    action_run: Effect.fnUntraced(function* ({ id }, client) {
      yield* road.enterBrowser(client, "action_run")
      yield* road.whenKeysRest
      yield* road.outsidePrivate
      yield* road.guardAction(id)
      yield* road.outsidePrivate
      if (!actionAvailable(id, browser.agentState())) return yield* fail("NotAvailable", `${id} cannot run now`)
      const held = yield* Effect.promise(() => browser.heldFrom(id))
      if (held !== undefined)
        return yield* "tab" in held ? heldFailure(held.tab) : fail("NotAvailable", `${held.name} ${HELD}`)
      if (id === "TakeScreenshot") return yield* browser.takeScreenshot(road.guardPicture)
      browser.runAgentAction(id)
      // It may have led the page elsewhere, or brought another one.
      browser.activePage()?.noteProgram?.()
    }),
  } satisfies Partial<Handlers>
}
