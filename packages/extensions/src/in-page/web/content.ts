/*
 * Builds the extension's API in a document and leaves a handle through which the main process
 * reaches it. Calls go out as numbered texts over a binding; their answers come back by `receive`
 * and settle the promises in `waiting`. Until `open` is called, the texts gather in `early`.
 * Events, messages and ports share the same `receive`. What scripts see at the end depends on the
 * setup: the full `chrome`, a small `runtime` for user scripts, or neither.
 */
import { HIDDEN_MEDIA } from "@ferrune/platform/shared/hidden-sheets.ts"
import { CONTENT_BINDING, CONTENT_HANDLE, type ContentHandle, type ContentSetup } from "../../shared/content-setup.ts"
import { makeEvent } from "../../shared/event.ts"
import { translate } from "../../shared/i18n.ts"
import type { CallAnswer, Sent } from "../../shared/sent.ts"
import { answering, type Call, showErrorsIn } from "../calls.ts"
import { reportConsole } from "../console.ts"
import { makeLine } from "../line.ts"
import { textToSend } from "../message-size.ts"
import { deliver, makeSpeaking } from "../messages.ts"
import { namedValues } from "../named-values.ts"
import { addNative, makeEvents, type Space } from "../namespaces.ts"
import { addOwnApi, addRuntime, makeHearing, permissionsOf } from "../own-api.ts"
import { makePorts } from "../ports.ts"
import { fetchWithCookies } from "../session-fetch.ts"
import { useOwnClipboard } from "./clipboard.ts"
import { requestByFetch } from "./framed-requests.ts"
import { makeLastWords } from "./last-words.ts"
import { repeatLoad } from "./missed-load.ts"
import { mendAddresses } from "./own-addresses.ts"
import { hearPage } from "./page-messages.ts"
import { passPolicy } from "./page-policy.ts"

/** Runs in the extension's own world of a web page. */

declare const SETUP: ContentSetup
/** The page is one of the extension's own, in a frame of a web page. It has everything that the extension has. */
declare const IS_OWN_PAGE: boolean

type Send = (text: string) => void

const { id, storeId, files, manifest, locale, messages, isPrivate, forUser } = SETUP
/**
 * Calls still without an answer, by their number.
 */
const waiting = new Map<number, PromiseWithResolvers<unknown>>()
/** Until the main process listens. */
let early: Array<string> | undefined = []
let lastCall = 0

const lastWords = makeLastWords(files)
/**
 * Texts are joined to one array: calls `a` and `b` leave as `[a,b]`.
 */
const send = makeLine<string>((calls) =>
  (globalThis as unknown as Record<string, Send>)[CONTENT_BINDING]?.(`[${calls.join()}]`),
)

const call: Call = async (name, args) => {
  const answer = Promise.withResolvers<unknown>()
  const number = ++lastCall
  // Comes before the promise is stored: if it throws, the call rejects and leaves no entry behind
  // in `waiting`.
  const text = textToSend([number, name, args])
  waiting.set(number, answer)
  lastWords.say(text)
  if (early) early.push(text)
  else if (!send(text)) answer.reject(new Error("There are too many calls"))
  return answer.promise
}

reportConsole(call, IS_OWN_PAGE ? "page" : "content-script")
const events = makeEvents(call)
const ports = makePorts(call)
// Of an own page the main process knows whether it listens, as it knows of the extension's other contexts.
const hear = (name: string) => makeEvent(IS_OWN_PAGE ? events.hear(name) : undefined)
/**
 * Messages and connections have separate sources, and `receive` picks the pair by where they come
 * from.
 */
const hearing = makeHearing({ messages: hear("runtime.onMessage"), connections: hear("runtime.onConnect") }, events)

const runtime: Space = {
  id,
  onMessage: hearing.Own.messages.event,
  onConnect: hearing.Own.connections.event,
  // Leading slashes become exactly one: "a.png", "/a.png" and "//a.png" all give "/a.png" under
  // `files`. Without that, "//a.png" would be read as a host.
  getURL: (path: string) => new URL(String(path).replace(/^\/*/, "/"), files).href,
  // A copy each time, since `manifest` is still read further down and a script may change what it
  // gets.
  getManifest: () => structuredClone(manifest),
  ...makeSpeaking(id, call, ports),
}

const area = (name: string, constants: object = {}): Space => {
  // Nothing is stored in this document. `get("a")` on `local` goes out as `storage.run` with
  // "local", "get" and ["a"], so one handler can serve all areas.
  const changes = events.add(`storage.${name}.onChanged`)
  const members: Space = { onChanged: changes.event, ...constants }
  for (const method of ["get", "set", "remove", "clear", "getKeys", "getBytesInUse", "setAccessLevel"])
    members[method] = answering((...args) => call("storage.run", [name, method, args]))
  return members
}

const { permissions = [] } = manifest
/**
 * Without the "storage" permission the key is missing altogether, so scripts can test for
 * `chrome.storage`.
 */
const chrome: Space & { readonly runtime: Space } = {
  runtime,
  i18n: {
    getMessage: translate(messages, locale, files === "" ? id : new URL(files).host),
    getUILanguage: () => locale,
    getAcceptLanguages: answering(async () => [...navigator.languages]),
    detectLanguage: answering((text: string) => call("i18n.detectLanguage", [text])),
  },
  extension: { inIncognitoContext: isPrivate, getURL: runtime.getURL },
  dom: { openOrClosedShadowRoot: (element: Element) => element.shadowRoot },
  ...(permissions.includes("storage")
    ? {
        storage: {
          local: area("local", { QUOTA_BYTES: 10_485_760 }),
          sync: area("sync", {
            QUOTA_BYTES: 102_400,
            QUOTA_BYTES_PER_ITEM: 8_192,
            MAX_ITEMS: 512,
            MAX_WRITE_OPERATIONS_PER_HOUR: 1_800,
            MAX_WRITE_OPERATIONS_PER_MINUTE: 120,
            MAX_SUSTAINED_WRITE_OPERATIONS_PER_MINUTE: 1_000_000,
          }),
          session: area("session", { QUOTA_BYTES: 10_485_760 }),
          managed: area("managed"),
          onChanged: events.add("storage.onChanged").event,
          ...namedValues("storage"),
        },
      }
    : {}),
}

if (!forUser)
  useOwnClipboard(call, {
    read: IS_OWN_PAGE || permissions.includes("clipboardRead"),
    write: IS_OWN_PAGE || permissions.includes("clipboardWrite"),
    always: IS_OWN_PAGE,
  })
if (IS_OWN_PAGE) {
  // These helpers work on the very object that is offered below as both `chrome` and `browser`, so
  // what is added here shows under both names.
  const own = { chrome, manifest, storeId, call, events, ports }
  addRuntime(own, hearing)
  addNative(chrome, permissionsOf(manifest), call)
  addOwnApi(own)
  // Chromium gives those of the same process, in which there is no other here.
  Object.assign(chrome.extension as Space, { getViews: () => [window] })
  fetchWithCookies(call, true, true)
  requestByFetch()
}

/**
 * What this returns is the reply to the sender, so the difference between undefined, an empty
 * object and a value matters.
 */
const receive = (sent: Sent | CallAnswer): unknown => {
  switch (sent._tag) {
    case "Answer": {
      const answer = waiting.get(sent.call)
      // Taken out first, as a call is settled once. An answer with an unknown number finds nothing
      // and is dropped.
      waiting.delete(sent.call)
      return void (sent.error === undefined ? answer?.resolve(sent.value) : answer?.reject(new Error(sent.error)))
    }
    case "Events":
      for (const { name, args } of sent.events) events.fire(name, args)
      return undefined
    case "Message": {
      const { messages } = hearing[sent.from]
      if (!messages.event.hasListeners()) return undefined
      // Three outcomes: undefined above when nobody listens, `{}` when listeners heard it but none
      // will answer, and `{ value }` for an answer, which keeps even an undefined answer apart
      // from the other two.
      return deliver(messages, sent.message, sent.sender)?.then((value) => ({ value })) ?? {}
    }
    case "Connect": {
      const { connections } = hearing[sent.from]
      if (!connections.event.hasListeners()) return undefined
      // The port is registered before the listeners run, so they can post to it at once.
      connections.fire([ports.add(sent.port, sent.name, sent.sender)])
      return true
    }
    case "Post":
      return ports.post(sent.port, sent.message)
    case "Close":
      return ports.close(sent.port)
  }
}

/** What a document has of its extension: the world may outlast it. */
const makeState = () => ({ document, begun: new Set<string>(), sheets: new Map<string, CSSStyleSheet>() })
let state = makeState()
const stateNow = () => {
  // Otherwise a script begun in the former document would count as begun in this one, and a
  // constructed sheet can't be adopted by a document other than its own.
  if (state.document !== document) state = makeState()
  return state
}

if (!IS_OWN_PAGE) {
  repeatLoad()
  passPolicy()
}
if (manifest.web_accessible_resources) mendAddresses(`chrome-extension://${id}/`, files)

const handle: ContentHandle = {
  open: (secret) => {
    lastWords.open(secret)
    // `early` is emptied before the texts are sent in their old order; from then on `call` sends
    // directly.
    const calls = early ?? []
    early = undefined
    calls.forEach(send)
  },
  receive: (sent) => receive(sent as Sent | CallAnswer),
  hearPage: (event) => hearPage(event, id, call, ports),
  begin: (script) => {
    const { begun } = stateNow()
    // True just the first time for a script in a document. `add` gives back the set, so the second
    // half holds whenever it is reached.
    return !begun.has(script) && begun.add(script) !== undefined
  },
  style: (css, isShown) => {
    const { sheets } = stateNow()
    const sheet = sheets.get(css) ?? new CSSStyleSheet({ media: HIDDEN_MEDIA })
    if (!sheets.has(css)) sheet.replaceSync(css)
    // Taken out first in either case, so showing a sheet twice doesn't double it but moves it to
    // the end, where it wins over equal rules before it.
    const others = document.adoptedStyleSheets.filter((other) => other !== sheet)
    document.adoptedStyleSheets = isShown ? [...others, sheet] : others
    if (isShown) sheets.set(css, sheet)
    else sheets.delete(css)
  },
}

const { sendMessage, connect } = runtime
/**
 * One object for both uses below: the errors must show in the `runtime` that the user script gets.
 */
const runtimeForUser = { id, sendMessage, connect }
showErrorsIn(forUser ? runtimeForUser : runtime)
const offered = forUser
  ? forUser.messaging
    ? { chrome: { runtime: runtimeForUser } }
    : {}
  : { chrome, browser: chrome }

// Defining also replaces a `chrome` that the world already has, if it is configurable, and leaves
// scripts free to overwrite the name.
for (const [name, value] of Object.entries({ ...offered, [CONTENT_HANDLE]: handle }))
  Object.defineProperty(globalThis, name, { value, configurable: true, writable: true })
