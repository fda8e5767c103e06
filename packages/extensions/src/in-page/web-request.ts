/*
 * Gives `webRequest` its events and reports through `call` what is listened to. A plain event
 * comes in by `events`, is matched again with the listener's own filter and cut down to the
 * details it asked for. Listeners that want to hold a request up are taken only for sign-ins; they
 * are kept in `signers` as well and are asked through the returned function instead of the event.
 */
import type { ExtensionEvent, Listener } from "../shared/event.ts"
import { checkFilter, fitsFilter, type RequestFilter } from "../shared/request-filter.ts"
import type { Call } from "./calls.ts"
import type { Events, Space } from "./namespaces.ts"

interface Heard {
  readonly filter: RequestFilter
  readonly extra: ReadonlyArray<string>
  readonly hear: Listener
}

type Details = Readonly<Record<string, unknown>> & {
  readonly url: string
  readonly type: string
  readonly tabId: number
}

interface SignIn {
  readonly cancel?: boolean
  readonly authCredentials?: object
}

const NAMES =
  "onBeforeRequest onBeforeSendHeaders onSendHeaders onHeadersReceived onAuthRequired onBeforeRedirect onResponseStarted onCompleted onErrorOccurred"
const BLOCKED =
  "You do not have permission to use blocking webRequest listeners. Be sure to declare the webRequestBlocking permission in your manifest. Note that webRequestBlocking is only allowed for ExtensionInstallForcelist."
const ASKING = ["blocking", "asyncBlocking"]

/** Bytes travel as base64 text. */
const withBytes = (body: { readonly raw?: ReadonlyArray<{ bytes?: string }> }): object =>
  body.raw
    ? {
        raw: body.raw.map((part) =>
          part.bytes ? { bytes: Uint8Array.from(atob(part.bytes), (letter) => letter.charCodeAt(0)).buffer } : part,
        ),
      }
    : body

/** Others may have asked for more of it. */
const detailsFor = ({ extra }: Heard, details: Details): object => {
  // The three heavy parts are split off and put back only by request: a listener with just
  // "requestHeaders" in `extra` gets neither `responseHeaders` nor `requestBody`, though both may
  // have come along.
  const { requestHeaders, responseHeaders, requestBody, ...plain } = details
  const body = requestBody as Parameters<typeof withBytes>[0] | undefined
  return {
    ...plain,
    ...(requestHeaders && extra.includes("requestHeaders") ? { requestHeaders } : {}),
    ...(responseHeaders && extra.includes("responseHeaders") ? { responseHeaders } : {}),
    ...(body && extra.includes("requestBody") ? { requestBody: withBytes(body) } : {}),
  }
}

/** The events of `webRequest`: each listener has a filter of its own. Gives what answers a server's question for a name. */
export const addWebRequest = (
  { webRequest }: Space,
  events: Events,
  call: Call,
  maySignIn: boolean,
): ((details: Details) => Promise<unknown> | undefined) => {
  const signers = new Map<Listener, Heard>()
  const all = new Map<string, Map<Listener, Heard>>()
  // True while a report is waiting. Ten listeners added in one go make one call, which carries the
  // state after the tenth.
  let isTelling = false
  /** Together: an extension mostly listens to many events at once. */
  const tell = () => {
    if (isTelling) return
    isTelling = true
    queueMicrotask(() => {
      // Reset before the list is read, so that a later change schedules a report of its own.
      isTelling = false
      // The whole list goes out each time, not the difference; a removed listener is simply no
      // longer in it.
      const listenings = [...all].flatMap(([event, listeners]) =>
        [...listeners.values()].map(({ filter, extra }) => ({ event, filter, extra })),
      )
      void call("webRequest.listen", [listenings]).catch((cause: unknown) => console.error(cause))
    })
  }
  const makeEvent = (name: string): ExtensionEvent => {
    const source = events.add(`webRequest.${name}`)
    const listeners = new Map<Listener, Heard>()
    all.set(name, listeners)
    return {
      addListener: (listener, wanted, extra = []) => {
        const filter = checkFilter(wanted)
        const isAsking = ASKING.some((one) => (extra as ReadonlyArray<string>).includes(one))
        // A refusal is logged and not thrown, so the extension's script runs on. The listener
        // isn't stored, and `hasListener` stays false for it.
        if (isAsking && !(maySignIn && name === "onAuthRequired")) return console.error(BLOCKED)
        const hear: Listener = (details) => {
          // Asking listeners stay silent here, or they would hear of one sign-in twice. `heard` is
          // set below, before an event can call this.
          if (!isAsking && fitsFilter(filter, details as Details)) listener(detailsFor(heard, details as Details))
        }
        const heard: Heard = { filter, extra: extra as ReadonlyArray<string>, hear }
        if (isAsking) signers.set(listener, heard)
        listeners.set(listener, heard)
        source.event.addListener(hear)
        tell()
      },
      removeListener: (listener) => {
        const heard = listeners.get(listener)
        if (heard) source.event.removeListener(heard.hear)
        signers.delete(listener)
        if (listeners.delete(listener)) tell()
      },
      hasListener: (listener) => listeners.has(listener),
      hasListeners: () => listeners.size > 0,
    }
  }
  if (webRequest) for (const name of NAMES.split(" ")) (webRequest as Space)[name] = makeEvent(name)
  return (details) => {
    // A Map keeps the order of insertion, so of several fitting listeners the one added first is
    // asked, and it alone.
    const [found] = [...signers].filter(([, { filter }]) => fitsFilter(filter, details))
    if (found === undefined) return undefined
    const [listener, { extra }] = found
    // With "blocking" the returned value is the answer. With "asyncBlocking" the promise settles
    // when the listener calls its second argument, and stays open until then.
    if (!extra.includes("asyncBlocking")) return Promise.resolve(listener(details))
    return new Promise<SignIn>((resolve) => listener(details, resolve))
  }
}
