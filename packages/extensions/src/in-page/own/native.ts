import { API } from "../../shared/api-table.ts"
import { ONLY_BY_USER } from "../../shared/only-by-user.ts"
import type { Sent, Started } from "../../shared/sent.ts"
import type { Setup } from "../../shared/setup.ts"
import { ownAddress } from "../../shared/worker-file.ts"
import { type Call, showErrorsIn } from "../calls.ts"
import { reportConsole } from "../console.ts"
import { makeLine } from "../line.ts"
import { addressed, deliver, makeSpeaking, shared } from "../messages.ts"
import { makeEvents, type Space } from "../namespaces.ts"
import { addOwnApi, addRuntime, define, makeHearing, permissionsOf } from "../own-api.ts"
import { makePorts, type Port } from "../ports.ts"
import { fetchWithCookies } from "../session-fetch.ts"
import { serveFavicons } from "./favicons.ts"
import { place, preparePage, shownPage } from "./page.ts"
import { sendToAll } from "./send-to-all.ts"
import { keepStorageInMemory, tellAccess, watchStorage } from "./storage.ts"
import { placedContexts, viewsOf } from "./views.ts"

/** Runs in the extension's worker and in each of its own pages, before anything of its own. */

declare const SETUP: Setup

type NativeEvent = { addListener: (listener: never) => void; removeListener: (listener: never) => void }
type Runtime = Record<string, NativeEvent> & {
  readonly id: string
  readonly getURL: (path: string) => string
  readonly sendMessage: (...args: ReadonlyArray<unknown>) => Promise<unknown>
  readonly connect: (...args: ReadonlyArray<unknown>) => unknown
  readonly getContexts?: Parameters<typeof placedContexts>[0]
}

const { chrome } = globalThis as unknown as { chrome: Space & { readonly runtime: Runtime } }
const { runtime } = chrome
const isWorker = typeof document === "undefined"
const send = runtime.sendMessage.bind(runtime)
const connect = runtime.connect.bind(runtime)

const pass = makeLine<() => void>((calls) => calls.forEach((run) => run()))

const turn = (): Promise<void> => {
  const { promise, resolve } = Promise.withResolvers<void>()
  if (!pass(resolve)) throw new Error("There are too many calls")
  return promise
}

const call: Call = async (name, args) => {
  // An extension that listens and then acts wants to hear what comes of it.
  if (name !== "events.listen") events.flush()
  // Chromium tells what the user's click or key led to, but of a worker only while that hears of it.
  if (!ONLY_BY_USER.has(name)) await turn()
  const answer = (await send(SETUP.helper, [name, args, ...(place ? [place] : [])])) as
    | { value?: unknown; error?: string }
    | undefined
  if (answer === undefined) throw new Error("The browser did not answer")
  if (answer.error !== undefined) throw new Error(answer.error)
  return answer.value
}

const { manifest, storeId } = SETUP
const events = makeEvents(call)
const ports = makePorts(call)
const own = { chrome, manifest, storeId, call, events, ports }
// Chromium starts the worker anew whenever it is needed, which loses what it was told.
let started = (call("runtime.started", []) as Promise<Started>).catch(
  (): Started => ({ isStorageHeard: false, isFramed: false }),
)

type NativeSender = Record<string, unknown> & { url?: string }

/** Chromium takes our window for a tab. What really lies in one speaks by way of the main process. */
const tellOfSender = (sender: NativeSender): void => {
  for (const name of ["tab", "frameId", "documentId", "documentLifecycle"]) delete sender[name]
  if (sender.url) sender.url = ownAddress(sender.url, manifest)
}

const hearing = makeHearing(
  {
    messages: shared(runtime.onMessage as NativeEvent, events.hear("runtime.onMessage"), (_, sender) =>
      tellOfSender(sender as NativeSender),
    ),
    connections: shared(runtime.onConnect as NativeEvent, events.hear("runtime.onConnect"), (port) =>
      tellOfSender((port as Port).sender as NativeSender),
    ),
  },
  events,
)
const { onMessageExternal } = runtime

/** The worker's own script has run by then, and Chromium delivers what comes for it: nothing did while it was installed. */
const whenActive = (run: () => void): void => {
  const { serviceWorker } = globalThis as unknown as { serviceWorker: ServiceWorker }
  if (serviceWorker.state === "activated") setTimeout(run)
  else serviceWorker.addEventListener("statechange", () => whenActive(run), { once: true })
}

let signIn: (details: never) => Promise<unknown> | undefined = () => undefined

/** Nothing when this context has no answer. */
const receive = (sent: Sent): Promise<unknown> | undefined => {
  switch (sent._tag) {
    case "Events":
      for (const { name, args } of sent.events) events.fire(name, args)
      return sent.isAwaited ? Promise.resolve(true) : undefined
    case "SignIn":
      return signIn(sent.details as never)
    case "Message":
      if (sent.page !== undefined && sent.page !== shownPage) return undefined
      if (sent.except !== undefined && sent.except === place?.document) return undefined
      return deliver(hearing[sent.from].messages, sent.message, sent.sender)
    case "Connect": {
      const { event, fire } = hearing[sent.from].connections
      if (!event.hasListeners() || (sent.except !== undefined && sent.except === place?.document)) return undefined
      fire([ports.add(sent.port, sent.name, sent.sender)])
      return Promise.resolve(isWorker ? "worker" : "page")
    }
    case "Post":
      return ports.post(sent.port, sent.message) ? Promise.resolve(true) : undefined
    case "Close":
      ports.close(sent.port)
      return undefined
    case "Run": {
      if (!isWorker) return undefined
      const path = sent.path.split(".")
      const name = path.pop() ?? ""
      const owner = path.reduce<Space | undefined>((space, part) => space?.[part] as Space | undefined, chrome)
      const { [name]: run } = (owner ?? {}) as Record<
        string,
        ((...args: ReadonlyArray<unknown>) => unknown) | undefined
      >
      return run
        ? Promise.resolve(run.apply(owner, [...sent.args]))
        : Promise.reject(new Error(`${sent.path} can't be had in this browser`))
    }
    case "TellStorage":
      if (!isWorker) return undefined
      started = started.then((told) => ({ ...told, isStorageHeard: true }))
      return started
    case "Framed":
      started = started.then((told) => ({ ...told, isFramed: true }))
      return undefined
  }
}

// Chromium lets no other extension speak to it.
onMessageExternal?.addListener(((sent: Sent, _: unknown, respond: (answer: unknown) => void) => {
  const answer = receive(sent)
  answer?.then(
    (value) => respond({ value }),
    (cause) => respond({ error: cause instanceof Error ? cause.message : String(cause) }),
  )
  return answer !== undefined
}) as never)

const speaking = makeSpeaking(runtime.id, call, ports)
/** What Chromium itself does well, with what it doesn't know here. */
const mendRuntime = () => {
  showErrorsIn(runtime)
  const sendOwn = sendToAll(send, call, runtime.id, async () => (await started).isFramed)
  define(runtime, "sendMessage", (...args: ReadonlyArray<unknown>) => {
    const { to } = addressed(typeof args.at(-1) === "function" ? args.slice(0, -1) : args, runtime.id)
    return to === undefined && place === undefined ? sendOwn(...args) : speaking.sendMessage(...args)
  })
  define(runtime, "connect", (...args: ReadonlyArray<unknown>) => {
    const isForOther = typeof args[0] === "string" && args[0] !== runtime.id
    return isForOther || place !== undefined ? speaking.connect(...args) : connect(...args)
  })
  if (runtime.getContexts) define(runtime, "getContexts", placedContexts(runtime.getContexts.bind(runtime), call))
  if (!isWorker && chrome.extension) define(chrome.extension, "getViews", viewsOf)
}

reportConsole(call, isWorker ? "worker" : "page")
if (SETUP.isPrivate) {
  keepStorageInMemory(chrome)
  if (chrome.extension) define(chrome.extension, "inIncognitoContext", true)
}
tellAccess(chrome, call)
if (permissionsOf(manifest).has("favicon")) serveFavicons(call)
mendRuntime()
addRuntime(own, hearing)
const hasRules = API.declarativeNetRequest?.needs?.some((one) => permissionsOf(manifest).has(one)) === true
fetchWithCookies(call, hasRules, false)
// To Chromium's own the browser's window is a tab like others. It would give them back to a worker that deletes `chrome`, so they
// are emptied.
for (const space of [chrome.tabs, chrome.windows] as ReadonlyArray<Space | undefined>)
  for (const name in space) delete space[name]
// An offscreen document has nothing but `runtime`.
if (isWorker || chrome.i18n !== undefined) signIn = addOwnApi(own)
// Whenever an extension is loaded, Chromium puts its own back in those that run, except for what can't be taken away.
for (const name of [...Object.keys(API), "storage"])
  if (Object.hasOwn(chrome, name)) Object.defineProperty(chrome, name, { configurable: false })
define(globalThis, "browser", chrome)
if (!isWorker) {
  preparePage(call)
  addEventListener("pagehide", ports.leave)
}
if (isWorker) watchStorage(chrome, call, async () => (await started).isStorageHeard)
if (isWorker) whenActive(events.tell)
