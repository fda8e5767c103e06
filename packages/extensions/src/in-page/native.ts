/*
 * Replaces most of Chromium's `chrome` with functions that send their name and arguments to a
 * helper extension and unwrap its reply. In the other direction the helper's messages arrive at
 * Chromium's external message event, and `receive` sorts them by tag into events, messages, ports,
 * sign-ins and storage. The order of the steps matters: Chromium's own functions and events are
 * taken hold of first, then replaced, then the namespaces are filled, mended and locked. Only at
 * the end does a worker tell which events it listens to.
 */
import { API } from "../shared/api-table.ts"
import { checkDataKinds } from "../shared/data-kinds.ts"
import { makeEvent } from "../shared/event.ts"
import { ONLY_BY_USER } from "../shared/only-by-user.ts"
import type { Sent } from "../shared/sent.ts"
import type { Setup } from "../shared/setup.ts"
import { channelsOf } from "./badge-color.ts"
import { answering, type Call, showErrorsIn } from "./calls.ts"
import { reportConsole } from "./console.ts"
import { serveFavicons } from "./favicons.ts"
import { pictureOf } from "./icon-picture.ts"
import { makeLine } from "./line.ts"
import { addressed, answeringMessage, deliver, shared } from "./messages.ts"
import { addNamespaces, makeEvents, type Space } from "./namespaces.ts"
import { preparePage, shownPage } from "./page.ts"
import { addPageRules } from "./page-rules.ts"
import { makePorts } from "./ports.ts"
import { fetchWithCookies } from "./session-fetch.ts"
import { keepStorageInMemory, tellAccess, watchStorage } from "./storage.ts"
import { placedContexts, viewsOf } from "./views.ts"
import { addWebRequest } from "./web-request.ts"

/** Runs in the extension's worker and in each of its own pages, before anything of its own. */

declare const SETUP: Setup

type NativeEvent = { addListener: (listener: never) => void; removeListener: (listener: never) => void }
type Runtime = Record<string, NativeEvent> & {
  readonly id: string
  readonly getURL: (path: string) => string
  readonly sendMessage: (...args: ReadonlyArray<unknown>) => Promise<unknown>
  readonly connect: (...args: ReadonlyArray<unknown>) => unknown
  /**
   * Optional, and replaced further down only where Chromium has it.
   */
  readonly getContexts?: Parameters<typeof placedContexts>[0]
}
type Store = (...args: ReadonlyArray<unknown>) => Promise<unknown>

const { chrome } = globalThis as unknown as { chrome: Space & { readonly runtime: Runtime } }
const { runtime } = chrome
const isWorker = typeof document === "undefined"
/**
 * Bound now, since addRuntime later puts its own functions in these places. Looked up at each use,
 * `sendMessage` would be the replacement, which itself goes through `call`.
 */
const send = runtime.sendMessage.bind(runtime)
const connect = runtime.connect.bind(runtime)

const pass = makeLine<() => void>((calls) => calls.forEach((run) => run()))

/**
 * Resolves when the line lets this call through. The promise's own `resolve` is what stands in
 * line, and a refusal by the line becomes an error for the caller.
 */
const turn = (): Promise<void> => {
  const { promise, resolve } = Promise.withResolvers<void>()
  if (!pass(resolve)) throw new Error("There are too many calls")
  return promise
}

/**
 * Every wrapped function ends up here. The names of newly heard events go out first, then the call
 * waits its turn unless it depends on the user's gesture, and then it goes to the helper as [name,
 * args]. A reply of { value: 3 } resolves to 3, { error: "x" } rejects with that text, and {}
 * resolves to undefined.
 */
const call: Call = async (name, args) => {
  // An extension that listens and then acts wants to hear what comes of it.
  if (name !== "events.listen") events.flush()
  // Chromium tells what the user's click or key led to, but of a worker only while that hears of it.
  if (!ONLY_BY_USER.has(name)) await turn()
  const answer = (await send(SETUP.helper, [name, args])) as { value?: unknown; error?: string } | undefined
  // No reply at all differs from a reply without a value, and counts as a failure.
  if (answer === undefined) throw new Error("The browser did not answer")
  if (answer.error !== undefined) throw new Error(answer.error)
  return answer.value
}

const { manifest } = SETUP
/**
 * Optional permissions count like required ones, so their namespaces are there before the user has
 * granted anything.
 */
const permissions = new Set([...(manifest.permissions ?? []), ...(manifest.optional_permissions ?? [])])
/**
 * `call` and `events` need each other. That works because `call` reads `events` only when it runs,
 * which is after this line.
 */
const events = makeEvents(call)
const ports = makePorts(call)
const define = (space: object, name: string, value: unknown) =>
  Object.defineProperty(space, name, { value, configurable: true, enumerable: true, writable: true })

/** What each of those that speak to the extension is heard through. */
const HEARING = {
  Own: {
    messages: shared(runtime.onMessage as NativeEvent, events.hear("runtime.onMessage")),
    connections: shared(runtime.onConnect as NativeEvent, events.hear("runtime.onConnect")),
  },
  Stranger: {
    messages: makeEvent(events.hear("runtime.onMessageExternal")),
    connections: makeEvent(events.hear("runtime.onConnectExternal")),
  },
  UserScript: {
    messages: makeEvent(events.hear("runtime.onUserScriptMessage")),
    connections: makeEvent(events.hear("runtime.onUserScriptConnect")),
  },
}
/**
 * The event of Chromium's that brings the helper's wrapped messages. addRuntime later shows the
 * extension another event under this name, so its listeners get what `receive` has unwrapped.
 */
const { onMessageExternal } = runtime

/** The worker's own script has run by then, and Chromium delivers what comes for it: nothing did while it was installed. */
const whenActive = (run: () => void): void => {
  // Each change of state asks again: a worker that is "installing" comes back for "installed",
  // "activating" and "activated", and runs then. The timeout lets the script that is running now
  // finish first.
  const { serviceWorker } = globalThis as unknown as { serviceWorker: ServiceWorker }
  if (serviceWorker.state === "activated") setTimeout(run)
  else serviceWorker.addEventListener("statechange", () => whenActive(run), { once: true })
}

/**
 * Replaced once web requests are set up. A context without the namespaces, such as an offscreen
 * document, keeps this one and so gives no answer.
 */
let signIn: (details: never) => Promise<unknown> | undefined = () => undefined

/** Nothing when this context has no answer. */
const receive = (sent: Sent): Promise<unknown> | undefined => {
  // Returning undefined leaves the reply to another context, as several may get the same message.
  // A promise means that this one answers, even if its value is undefined.
  switch (sent._tag) {
    case "Events":
      for (const { name, args } of sent.events) events.fire(name, args)
      // The answer confirms that the events were passed on, whether or not anyone listens to them.
      return sent.isAwaited ? Promise.resolve(true) : undefined
    case "SignIn":
      return signIn(sent.details as never)
    case "Message":
      // A message meant for one page is left alone by the others. Without a page it is for
      // whichever context listens.
      if (sent.page !== undefined && sent.page !== shownPage) return undefined
      return deliver(HEARING[sent.from].messages, sent.message, sent.sender)
    case "Connect": {
      const { event, fire } = HEARING[sent.from].connections
      // Checked before the port is made, so a context without listeners doesn't take the
      // connection from one that has them.
      if (!event.hasListeners()) return undefined
      fire([ports.add(sent.port, sent.name, sent.sender)])
      // Tells the other side which kind of context took the port.
      return Promise.resolve(isWorker ? "worker" : "page")
    }
    case "Post":
      // No answer when the port isn't held here, so that the context that does hold it can give
      // one.
      return ports.post(sent.port, sent.message) ? Promise.resolve(true) : undefined
    case "Close":
      ports.close(sent.port)
      return undefined
    case "Store": {
      const area = (chrome.storage as Record<string, Record<string, Store>>)[sent.area]
      // Pages stay out of it, so that the change is made once, by the worker. An unknown area or
      // method gives no answer.
      return isWorker ? area?.[sent.method]?.(...sent.args) : undefined
    }
    case "TellStorage":
      if (!isWorker) return undefined
      // The variable is declared near the end of the file. It can be set here because messages
      // arrive only after the whole script has run.
      isStorageHeard = Promise.resolve(true)
      return isStorageHeard
  }
}

// Chromium lets no other extension speak to it.
onMessageExternal?.addListener(((sent: Sent, _: unknown, respond: (answer: unknown) => void) => {
  const answer = receive(sent)
  answer?.then(
    (value) => respond({ value }),
    (cause) => respond({ error: cause instanceof Error ? cause.message : String(cause) }),
  )
  // Chromium keeps the way back open for a later `respond` only when the listener returns true.
  return answer !== undefined
}) as never)

const addRuntime = () => {
  showErrorsIn(runtime)
  define(runtime, "onMessage", HEARING.Own.messages.event)
  define(runtime, "onConnect", HEARING.Own.connections.event)
  define(runtime, "onMessageExternal", HEARING.Stranger.messages.event)
  // Each caller gets a copy, so changing it doesn't touch the manifest that this code goes on
  // reading.
  define(runtime, "getManifest", () => structuredClone(manifest))
  define(runtime, "sendMessage", (...args: ReadonlyArray<unknown>) => {
    const callback = args.at(-1)
    // A callback at the end is taken off first, so it isn't read as options or as the message.
    // Without another extension as the target, the untouched arguments go to Chromium's own
    // function, callback included.
    const { to, message } = addressed(typeof callback === "function" ? args.slice(0, -1) : args, runtime.id)
    if (to === undefined) return send(...args)
    return answeringMessage(() => call("runtime.sendToOther", [to, message]))(
      ...(typeof callback === "function" ? [callback] : []),
    )
  })
  define(runtime, "connect", (...args: ReadonlyArray<unknown>) => {
    const [other, options] = args as [unknown, { name?: string } | undefined]
    // connect({ name: "a" }) and connect with the extension's own id stay with Chromium. Only
    // another id goes through the helper, with "" for a name that wasn't given.
    if (typeof other !== "string" || other === runtime.id) return connect(...args)
    return ports.connect("runtime.connectToOther", options?.name ?? "", [other])
  })
  define(runtime, "onConnectExternal", HEARING.Stranger.connections.event)
  if (permissions.has("userScripts")) {
    define(runtime, "onUserScriptMessage", HEARING.UserScript.messages.event)
    define(runtime, "onUserScriptConnect", HEARING.UserScript.connections.event)
  }
  for (const name of ["onInstalled", "onStartup", "onUpdateAvailable"])
    define(runtime, name, events.add(`runtime.${name}`).event)
  define(runtime, "requestUpdateCheck", (callback?: (status: string, details: object) => void) => {
    const answer = call("runtime.requestUpdateCheck", []) as Promise<{ readonly status: string }>
    // A callback gets two arguments, the status and the remaining fields, while the promise gives
    // both in one object: { status: "no_update" } becomes callback("no_update", {}).
    return callback ? void answer.then(({ status, ...details }) => callback(status, details)) : answer
  })
  for (const name of ["openOptionsPage", "setUninstallURL"])
    define(
      runtime,
      name,
      answering((...args) => call(`runtime.${name}`, args)),
    )
  if (runtime.getContexts) define(runtime, "getContexts", placedContexts(runtime.getContexts.bind(runtime), call))
  if (!isWorker && chrome.extension) define(chrome.extension, "getViews", viewsOf)
  define(runtime, "reload", () => void call("runtime.reload", []))
}

/** Only its own context can read what lies under such an address. */
const withData = async (url: string): Promise<string> => {
  if (!url.startsWith("blob:")) return url
  const reader = new FileReader()
  // The listener is added before the reading starts, and `result` holds the data URL once "load"
  // has come.
  const read = new Promise((resolve) => reader.addEventListener("load", resolve))
  reader.readAsDataURL(await (await fetch(url)).blob())
  await read
  return String(reader.result)
}

let asked: Array<object> = []
let answers: Promise<unknown> | undefined

/** Blockers ask this a thousand times, which is one call. */
const checkRegex = async (regex: object): Promise<unknown> => {
  // The place in the batch is also the place of its answer. Three calls in one run of a script get
  // places 0, 1 and 2, share one promise and lead to one call with three expressions, whose
  // answers must come back in the same order. If that call fails, all three fail.
  const place = asked.push(regex) - 1
  answers ??= Promise.resolve().then(() => {
    const all = asked
    // Both are reset before the call goes out, so a later question starts a new batch. Earlier
    // callers already hold the promise of theirs.
    asked = []
    answers = undefined
    return call("declarativeNetRequest.isRegexSupported", [all])
  })
  return ((await answers) as ReadonlyArray<unknown>)[place]
}

/** Functions that can't leave this context as they are. */
const mendFunctions = () => {
  // Read after the namespaces were added. One that the extension lacks the permission for may be
  // undefined, hence the checks.
  const { action, commands, tabs, contextMenus, declarativeNetRequest, downloads, identity, browsingData } =
    chrome as unknown as Record<string, Space | undefined>
  if (action) {
    action.setIcon = answering(async (details: object) => call("action.setIcon", [await pictureOf(details)]))
    for (const name of ["setBadgeBackgroundColor", "setBadgeTextColor"])
      action[name] = answering(async (details: { color: string }) =>
        call(`action.${name}`, [{ ...details, color: channelsOf(details.color) }]),
      )
  }
  // Waits until the keys have been passed on, so that the answer can take them into account. That
  // wait also ends when passing them on fails.
  if (commands) commands.getAll = answering(() => areKeysTold.then(() => call("commands.getAll", [])))
  if (downloads)
    downloads.download = answering(async (wanted: { url: string }) =>
      call("downloads.download", [{ ...wanted, url: await withData(wanted.url) }]),
    )
  if (browsingData) {
    const remove = browsingData.remove as Store
    // Fails at once as in Chromium: with a callback, the extension would take the data for cleared.
    browsingData.remove = (options: object, kinds: object, ...rest: ReadonlyArray<unknown>) => {
      checkDataKinds(kinds)
      return remove(options, kinds, ...rest)
    }
  }
  if (identity)
    identity.getRedirectURL = (path = "") => `https://${SETUP.storeId}.chromiumapp.org/${path.replace(/^\//, "")}`
  if (tabs)
    tabs.connect = (tab: number, { name = "", ...receiver }: { name?: string } = {}) =>
      ports.connect("tabs.connect", name, [tab, receiver])
  if (declarativeNetRequest) declarativeNetRequest.isRegexSupported = answering(checkRegex)
  if (contextMenus)
    contextMenus.create = (item: { id?: string }, callback?: () => void) => {
      // The id has to be returned at once, before the browser has answered, so a missing one is
      // made up here and sent along with the item.
      const id = item.id ?? crypto.randomUUID()
      const created = answering(() => call("contextMenus.create", [{ ...item, id }]))
      void created(callback ?? (() => {}))
      return id
    }
}

/** Chromium keeps some keys for itself, or for another extension. */
let areKeysTold: Promise<unknown> = Promise.resolve()

/** Which profile the keys are meant for, only the main process knows. */
const passKeysOn = ({ commands }: Record<string, Space | undefined>) => {
  // These must still be Chromium's own, so this has to run before the namespaces are replaced.
  const { onCommand, getAll } = (commands ?? {}) as {
    onCommand?: { addListener: (listener: (name: string) => void) => void }
    getAll?: () => Promise<ReadonlyArray<{ readonly name: string; readonly shortcut: string }>>
  }
  onCommand?.addListener((name) => void call("commands.pressed", [name]).catch(() => {}))
  // Only commands that really have a key are named: shortcuts "Ctrl+K" for "a" and "" for "b" give
  // ["a"]. A failure is swallowed, as `commands.getAll` waits for this promise.
  if (getAll && Object.keys(manifest.commands ?? {}).length > 0)
    areKeysTold = getAll()
      .then((all) => call("commands.given", [all.flatMap(({ name, shortcut }) => (shortcut ? name : []))]))
      .catch(() => {})
}

reportConsole(call, isWorker ? "worker" : "page")
if (SETUP.isPrivate) {
  keepStorageInMemory(chrome)
  if (chrome.extension) define(chrome.extension, "inIncognitoContext", true)
}
tellAccess(chrome, call)
if (isWorker) passKeysOn(chrome as never)
if (permissions.has("favicon")) serveFavicons(call)
addRuntime()
fetchWithCookies(call)
// To Chromium's own the browser's window is a tab like others. It would give them back to a worker that deletes `chrome`, so they
// are emptied.
for (const space of [chrome.tabs, chrome.windows] as ReadonlyArray<Space | undefined>)
  for (const name in space) delete space[name]
// An offscreen document has nothing but `runtime`.
if (isWorker || chrome.i18n !== undefined) {
  // The order counts from here on: the mended functions overwrite members that this call creates.
  addNamespaces(chrome, permissions, events, call)
  // Removed before the functions are mended, which then skip it. A manifest without an action has
  // no such namespace.
  if (manifest.action === undefined) delete chrome.action
  mendFunctions()
  addPageRules(chrome, call)
  signIn = addWebRequest(chrome, events, call, permissions.has("webRequestAuthProvider"))
}
// Whenever an extension is loaded, Chromium puts its own back in those that run, except for what can't be taken away.
for (const name of [...Object.keys(API), "storage"])
  if (Object.hasOwn(chrome, name)) Object.defineProperty(chrome, name, { configurable: false })
define(globalThis, "browser", chrome)
if (!isWorker) {
  preparePage(call)
  // A page that goes away lets go of its ports.
  addEventListener("pagehide", ports.leave)
}
// Chromium starts the worker anew whenever it is needed, which loses what it was told.
let isStorageHeard = (isWorker ? call("runtime.started", []) : Promise.resolve()).then(
  (told) => told === true,
  () => false,
)
// Given as a function because a "TellStorage" message may put another promise in the variable
// later.
if (isWorker) watchStorage(chrome, call, () => isStorageHeard)
// `tell` and not `flush`: the worker reports even when it listens to nothing new, so the list may
// be empty.
if (isWorker) whenActive(events.tell)
