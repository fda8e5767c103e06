import type { HostWindow, MessageBox, Page } from "@ferrune/engine"
import { BoostId, emptyBoost, type ModManifest } from "@ferrune/protocol"
import { Effect } from "effect"
import { someState, someTab } from "../../../../../../packages/protocol/src/testing.ts"
import { makeApprovals } from "../approvals.ts"
import { makePageGuard } from "../page-guard.ts"
import { makeRoad } from "../road.ts"
import type { AnsweredRequest, Means } from "./handler.ts"
import { makeHandlers } from "./handlers.ts"

const SHOP = "https://shop.example/"
/** A password manager, whose popup is open as the tab "p1". */
export const VAULT = "aeblfdkhhhdcdjpifhhbdiojplfjncoa"
export const CLOCK: ModManifest = {
  ...{ manifestVersion: 1, id: "clock", name: "Clock" },
  content: { host: "shop.example", js: "tick()" },
}
/**
 * Has a script already, so a test can tell a change of CSS from a change of script.
 */
const BOOST = { ...emptyBoost(BoostId.make("1"), "shop.example"), js: "old()" }

export interface Place {
  /** Where the tab "1" is. */
  readonly url?: string
  /** Those around all that agents act on in it. */
  readonly frames?: ReadonlyArray<string>
  /**
   * Leaves the browser without an active tab, as the real one does for agents.
   */
  readonly privateOnScreen?: boolean
  /** Where the tab goes during each question, while the user turns to another profile. */
  readonly next?: string
}

type Standing = { url: string } & Required<Omit<Place, "next">>

/**
 * Makes a function that notes its name when it is called and then gives the answer. What is
 * answered without it, such as setAgent or attach, leaves no trace in the list.
 */
type Done = (name: string, answer?: unknown) => () => unknown
type Before<Values extends ReadonlyArray<unknown>> = (...values: Values) => Effect.Effect<void>

/** What isn't among the answers is something that it does. */
const standIn = <Thing>(done: Done, answers: object) =>
  new Proxy(answers, {
    // A member missing from the answers becomes a noting function, so a handler that starts to use
    // a new one shows up in did. If its result matters, give it an answer here, since the default
    // is an Effect of nothing.
    get: (known, name) => (name in known ? Reflect.get(known, name) : done(String(name))),
  }) as Thing

const browserAt = (done: Done, now: Standing) => {
  const { url, privateOnScreen } = now
  const page = {
    ...{ url: () => now.url, title: () => "", isLoading: () => false, forgetHistory: () => {} },
    ...{ loadAndWait: done("load"), goBack: done("goBack") },
  } as unknown as Page
  const extensions = [{ id: VAULT, name: "Vault" }]
  const state = () => ({ ...someState({ tabs: [someTab("1", { url })] }), extensions })
  const mods = {
    find: (id: string) => (id === CLOCK.id ? { manifest: CLOCK, enabled: true } : undefined),
    ...{ views: () => [], save: done("saveMod"), remove: done("removeMod") },
  }
  // The address serves as the session too, so moving to another address also looks like turning to
  // another profile.
  const browser = standIn<Means["browser"]>(done, {
    ...{ agentState: state, setAgent: () => {}, window: {}, session: () => now.url, sessionOf: () => 0 },
    ...{ privateOnScreen: () => privateOnScreen, activeTabId: () => (privateOnScreen ? null : "1") },
    ...{ hasTab: (tab: string) => tab === "1", hasGroup: () => true, activePage: () => page, closedUrl: () => url },
    // Tabs whose name starts with "p" are popups: the browser has no page for them, and
    // popups.pageOf gives the one of "p1".
    wakePage: (tab: string) => (tab.startsWith("p") ? undefined : page),
    ...{ heldByUser: async () => [], heldFrom: async () => {}, signInOf: () => {}, trustQuestionFor: () => {} },
    ...{
      boosts: () => [BOOST, { ...BOOST, host: "my-bank.example" }],
      boostForHost: (host: string) => ({ ...BOOST, host }),
      // The same object as long as the address is the first one, and a new copy after that, so a
      // comparison by identity notices the change of profile.
      mods: () => (now.url === url ? mods : { ...mods }),
    },
    ...{ openTab: done("openTab", "2"), createGroup: done("createGroup", "3"), extensionLogs: done("logs", []) },
    installExtension: done("install", Effect.succeed(true)),
    // Empties the list that state reads, so the extension is gone from the next state, and notes
    // one "uninstall" for each one removed.
    uninstallExtension: () => extensions.splice(0).forEach(done("uninstall")),
  })
  const popups = standIn<Means["popups"]>(done, {
    extensionOf: (tab: string) => (tab === "p1" ? VAULT : undefined),
    pageOf: (tab: string) => (tab === "p1" ? page : undefined),
    ...{ list: () => [], hold: () => {}, open: done("openPopup", Effect.succeed({ tab: "p1" })) },
  })
  return { browser, popups }
}

/** Each field that it fills, and whatever has the focus, is for passwords. */
const driverAt = (done: Done, { url, frames }: Standing) => {
  // Goes up with each reading, 0, 1, 2 and so on, so two readings are never equal.
  let navigations = 0
  // One object with the fields of a snapshot, a text and a screenshot, so that it can answer all
  // three.
  const readable = { snapshot: "", text: "", truncated: false, image: Uint8Array.of() }
  const nothing = () => Effect.void
  return standIn<Means["driver"]>(done, {
    ...{
      attach: nothing,
      settle: nothing,
      refuseChooser: nothing,
      fileInput: nothing,
      // Never ends, so no dialog interrupts a request.
      untilDialog: () => Effect.never,
    },
    ...{ navigations: () => navigations++, status: () => Effect.succeed({ dialog: null }) },
    originOf: () => Effect.succeed(new URL(url).origin),
    frameUrlsOf: () => Effect.succeed(frames),
    focusOf: () => Effect.succeed({ focus: { sensitive: true }, urls: frames }),
    snapshot: done("snapshot", Effect.succeed(readable)),
    text: done("text", Effect.succeed(readable)),
    screenshot: done("screenshot", Effect.succeed(readable)),
    // The handler's check runs first and is told that the field is sensitive. If it fails, "fill"
    // isn't noted, which is how a refused request ends with nothing done.
    fill: (_: string, __: string, ___: string, before: Before<[boolean]>) =>
      Effect.andThen(before(true), Effect.sync(done("fill"))),
    fillForm: (_: string, __: object, before: Before<[string, boolean]>) =>
      Effect.andThen(before("e1", true), Effect.sync(done("fillForm"))),
    dialog: (_: string, __: boolean, ___: null, before: Before<[ReadonlyArray<string>]>) =>
      Effect.andThen(before(frames), Effect.sync(done("dialog"))),
  })
}

/** Each script clears the data of the shown site. */
const automationFor = (done: Done) => {
  type Call = (tag: string, payload: object) => Effect.Effect<{ readonly ok: boolean; readonly message: string }>
  // A refused call makes the script fail with the same message, so the refusal of the inner
  // request can be seen in the result of run_code.
  const run = (call: Call) =>
    Effect.flatMap(call("site_clear_data", {}), ({ ok, message }) =>
      ok ? Effect.void : Effect.fail({ cause: new Error(message) }),
    )
  return {
    createScriptHost: (call: Call) => Effect.succeed({ page: { run: () => run(call) } }),
    createOffscreenPage: done("picture", Effect.succeed({ page: { loadAndWait: () => Effect.void } })),
  } as unknown as Means["automation"]
}

/**
 * Makes a request to a browser whose user presses that button in each question. Gives what was asked and done, and why it was
 * refused.
 */
export const request = async (name: AnsweredRequest, payload: object, button: number, place: Place = {}) => {
  const did: Array<string> = []
  const asked: Array<MessageBox> = []
  const done: Done =
    (name, answer = Effect.void) =>
    () => {
      did.push(name)
      return answer
    }
  // The place overrides these defaults, so a test names just what differs from a public shop page
  // without frames.
  const now: Standing = { url: SHOP, frames: [], privateOnScreen: false, ...place }
  const { browser, popups } = browserAt(done, now)
  const driver = driverAt(done, now)
  const approvals = makeApprovals({
    window: { bringBack: async () => {} } as HostWindow,
    readSites: Effect.succeed({}),
    extensionAt: () => undefined,
    // The question is noted before the address changes, and the address changes before the button
    // is returned, so the handler goes on in the new place with an answer given for the old one.
    ask: (_, box) =>
      Effect.sync(() => {
        asked.push(box)
        now.url = place.next ?? now.url
        return button
      }),
  })
  const pageGuard = makePageGuard(approvals.guardSite)
  const storage = { append: () => Effect.void }
  const road = makeRoad({ browser, driver, popups, approvals, pageGuard, storage, userData: "/user" })
  const handlers = makeHandlers({
    ...{ browser, driver, popups, approvals, road, automation: automationFor(done) },
    fileKeeper: { keep: () => Effect.succeed([]), clear: Effect.void },
    desktop: { path: () => "/downloads" } as unknown as Means["desktop"],
  })
  const answer = handlers[name](payload as never, 1) as Effect.Effect<unknown, { readonly message: string }>
  // A refusal becomes its message and a success undefined. An unexpected error still rejects and
  // fails the test.
  const refusal = await Effect.runPromise(
    Effect.match(answer, { onSuccess: () => undefined, onFailure: ({ message }) => message }),
  )
  return { did, asked, refusal }
}
