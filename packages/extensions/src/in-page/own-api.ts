/*
 * Gives a document of the extension its `chrome` with everything it needs handed in, instead of
 * reading it from the surroundings. makeHearing pairs each kind of speaker with its events,
 * addRuntime puts these on `runtime`, and addOwnApi fills and then mends the other namespaces.
 * They work on the same context object, so the `events` in it must be the one that incoming events
 * are fired on, and `call` carries whatever the functions ask for. What addOwnApi returns must be
 * kept by the caller, since it answers sign-ins.
 */
import { checkDataKinds } from "../shared/data-kinds.ts"
import { type EventSource, makeEvent } from "../shared/event.ts"
import type { Manifest } from "../shared/manifest.ts"
import type { Speaker } from "../shared/sent.ts"
import { channelsOf } from "./badge-color.ts"
import { answering, type Call } from "./calls.ts"
import { pictureOf } from "./icon-picture.ts"
import { addNamespaces, type Events, type Space } from "./namespaces.ts"
import { addPageRules } from "./page-rules.ts"
import type { makePorts } from "./ports.ts"
import { addWebRequest } from "./web-request.ts"

/** What an extension finds in each document of its own, whether Chromium knows that for one or a web page frames it. */
interface OwnContext {
  /**
   * `runtime` has to exist beforehand, as addRuntime adds to it and doesn't create it.
   */
  readonly chrome: Space & { readonly runtime: Space }
  readonly manifest: Manifest
  /** The id that the store and other services know. */
  readonly storeId: string
  readonly call: Call
  readonly events: Events
  /**
   * Used by `tabs.connect`, so the ports opened there are kept with the document's others.
   */
  readonly ports: ReturnType<typeof makePorts>
}

/**
 * Messages and connections are apart because an extension may listen to one and not the other.
 */
interface Heard {
  readonly messages: EventSource
  readonly connections: EventSource
}

/**
 * Has an entry for each possible speaker, so the sender's kind can be used as the key without a
 * check.
 */
export type Hearing = Readonly<Record<Speaker, Heard>>

/**
 * Missing lists count as empty and doubles fall together: ["tabs"] with optional ["history",
 * "tabs"] gives "tabs" and "history".
 */
export const permissionsOf = ({ permissions = [], optional_permissions = [] }: Manifest): ReadonlySet<string> =>
  new Set([...permissions, ...optional_permissions])

/**
 * Defining instead of assigning also replaces a member that is read-only, as long as it is
 * configurable. The new one can be overwritten by the extension.
 */
export const define = (space: object, name: string, value: unknown) =>
  Object.defineProperty(space, name, { value, configurable: true, enumerable: true, writable: true })

/** What each of those that speak to the extension is heard through. */
export const makeHearing = (own: Heard, { hear }: Events): Hearing => ({
  Own: own,
  Stranger: {
    messages: makeEvent(hear("runtime.onMessageExternal")),
    connections: makeEvent(hear("runtime.onConnectExternal")),
  },
  UserScript: {
    messages: makeEvent(hear("runtime.onUserScriptMessage")),
    connections: makeEvent(hear("runtime.onUserScriptConnect")),
  },
})

export const addRuntime = ({ chrome, manifest, call, events }: OwnContext, hearing: Hearing): void => {
  const { runtime } = chrome
  define(runtime, "onMessage", hearing.Own.messages.event)
  define(runtime, "onConnect", hearing.Own.connections.event)
  define(runtime, "onMessageExternal", hearing.Stranger.messages.event)
  define(runtime, "onConnectExternal", hearing.Stranger.connections.event)
  // Without this permission both events stay undefined on a `runtime` that didn't have them, which
  // is how an extension can tell.
  if (permissionsOf(manifest).has("userScripts")) {
    define(runtime, "onUserScriptMessage", hearing.UserScript.messages.event)
    define(runtime, "onUserScriptConnect", hearing.UserScript.connections.event)
  }
  // A copy for each caller, so that the shared manifest stays as it is.
  define(runtime, "getManifest", () => structuredClone(manifest))
  define(runtime, "getVersion", () => manifest.version)
  // Registered by full name, so that firing "runtime.onInstalled" on `events` reaches the
  // listeners added here.
  for (const name of ["onInstalled", "onStartup", "onUpdateAvailable"])
    define(runtime, name, events.add(`runtime.${name}`).event)
  define(runtime, "requestUpdateCheck", (callback?: (status: string, details: object) => void) => {
    const answer = call("runtime.requestUpdateCheck", []) as Promise<{ readonly status: string }>
    // With a callback nothing is returned, and the status is split from the other fields to become
    // the first argument.
    return callback ? void answer.then(({ status, ...details }) => callback(status, details)) : answer
  })
  for (const name of ["openOptionsPage", "setUninstallURL"])
    define(
      runtime,
      name,
      answering((...args) => call(`runtime.${name}`, args)),
    )
  define(runtime, "reload", () => void call("runtime.reload", []))
}

/** Only its own context can read what lies under such an address. */
const withData = async (url: string): Promise<string> => {
  // Other addresses go on unchanged. A blob is fetched here and becomes a data URL, which carries
  // its content within itself.
  if (!url.startsWith("blob:")) return url
  const reader = new FileReader()
  const read = new Promise((resolve) => reader.addEventListener("load", resolve))
  reader.readAsDataURL(await (await fetch(url)).blob())
  await read
  return String(reader.result)
}

/** Blockers ask this a thousand times, which is one call. */
const checkingRegex = (call: Call) => {
  // The batch belongs to one call of checkingRegex, so the function it returns must be made once
  // and shared, or nothing would be gathered.
  let asked: Array<object> = []
  let answers: Promise<unknown> | undefined
  return async (regex: object): Promise<unknown> => {
    const place = asked.push(regex) - 1
    // The first question starts the batch, and the microtask sends it after the running script has
    // asked the rest. Questions at places 0 and 1 then pick answers 0 and 1 from one list.
    answers ??= Promise.resolve().then(() => {
      const all = asked
      // Emptied before sending, so that questions from now on count from 0 again in a batch of
      // their own.
      asked = []
      answers = undefined
      return call("declarativeNetRequest.isRegexSupported", [all])
    })
    return ((await answers) as ReadonlyArray<unknown>)[place]
  }
}

/** Functions that can't leave this context as they are. */
const mendFunctions = ({ chrome, storeId, call, ports }: OwnContext) => {
  const { action, tabs, contextMenus, declarativeNetRequest, downloads, identity, browsingData } = chrome as Record<
    string,
    Space | undefined
  >
  if (action) {
    // The picture is worked out here, before the call, because what it is made from may exist only
    // in this document.
    action.setIcon = answering(async (details: object) => call("action.setIcon", [await pictureOf(details)]))
    for (const name of ["setBadgeBackgroundColor", "setBadgeTextColor"])
      action[name] = answering(async (details: { color: string }) =>
        call(`action.${name}`, [{ ...details, color: channelsOf(details.color) }]),
      )
  }
  if (downloads)
    downloads.download = answering(async (wanted: { url: string }) =>
      call("downloads.download", [{ ...wanted, url: await withData(wanted.url) }]),
    )
  if (browsingData) {
    // Kept before it is replaced, as the new function checks the kinds and then hands on to this
    // one.
    const remove = browsingData.remove as (...args: ReadonlyArray<unknown>) => Promise<unknown>
    // Fails at once as in Chromium: with a callback, the extension would take the data for cleared.
    browsingData.remove = (options: object, kinds: object, ...rest: ReadonlyArray<unknown>) => {
      checkDataKinds(kinds)
      return remove(options, kinds, ...rest)
    }
  }
  // One slash at the start is dropped, so "/done" and "done" give the same address, and no path
  // gives the bare one.
  if (identity) identity.getRedirectURL = (path = "") => `https://${storeId}.chromiumapp.org/${path.replace(/^\//, "")}`
  if (tabs)
    tabs.connect = (tab: number, { name = "", ...receiver }: { name?: string } = {}) =>
      ports.connect("tabs.connect", name, [tab, receiver])
  if (declarativeNetRequest) declarativeNetRequest.isRegexSupported = answering(checkingRegex(call))
  if (contextMenus)
    contextMenus.create = (item: { id?: string }, callback?: () => void) => {
      // The caller gets the id back at once while the call is still under way, so it can't wait
      // for the browser to choose one.
      const id = item.id ?? crypto.randomUUID()
      const created = answering(() => call("contextMenus.create", [{ ...item, id }]))
      void created(callback ?? (() => {}))
      return id
    }
}

/** Gives what answers a server's question for a name. */
export const addOwnApi = (own: OwnContext): ReturnType<typeof addWebRequest> => {
  const { chrome, manifest, events, call } = own
  const permissions = permissionsOf(manifest)
  addNamespaces(chrome, permissions, events, call)
  // Comes between adding and mending: the namespace may just have been added, and mending skips it
  // once it is gone.
  if (manifest.action === undefined) delete chrome.action
  mendFunctions(own)
  addPageRules(chrome, call)
  // Comes after the namespaces have been added, so that what it puts on `chrome` isn't overwritten
  // by them.
  return addWebRequest(chrome, events, call, permissions.has("webRequestAuthProvider"))
}
