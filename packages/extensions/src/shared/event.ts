export type Listener = (...args: ReadonlyArray<unknown>) => unknown

/** An event as extensions know them. */
export interface ExtensionEvent {
  readonly addListener: (listener: Listener, ...filters: ReadonlyArray<unknown>) => void
  readonly removeListener: (listener: Listener) => void
  readonly hasListener: (listener: Listener) => boolean
  readonly hasListeners: () => boolean
}

export interface EventSource {
  readonly event: ExtensionEvent
  /** Gives what the listeners answered. */
  readonly fire: (args: ReadonlyArray<unknown>) => ReadonlyArray<unknown>
}

export type UrlFilter = Readonly<Record<string, unknown>>

const textTests: Record<string, (text: string, wanted: string) => boolean> = {
  Contains: (text, wanted) => text.includes(wanted),
  Equals: (text, wanted) => text === wanted,
  Prefix: (text, wanted) => text.startsWith(wanted),
  Suffix: (text, wanted) => text.endsWith(wanted),
}

/** `fits` tells whether an expression fits a text. An extension's own contexts wait for nobody else. */
export const matchesUrl = (
  filter: UrlFilter,
  address: string,
  fits = (source: string, text: string) => new RegExp(source).test(text),
): boolean => {
  const url = new URL(address)
  const parts: Record<string, string> = {
    host: `.${url.hostname}`,
    path: url.pathname,
    query: url.search.slice(1),
    url: address,
  }
  return Object.entries(filter).every(([name, wanted]) => {
    if (name === "schemes") return (wanted as ReadonlyArray<string>).includes(url.protocol.slice(0, -1))
    if (name === "ports")
      return (wanted as ReadonlyArray<unknown>)
        .flat()
        .includes(Number(url.port || (url.protocol === "https:" ? 443 : 80)))
    if (name === "urlMatches") return fits(String(wanted), address)
    if (name === "originAndPathMatches") return fits(String(wanted), url.origin + url.pathname)
    const [, part = "", kind = ""] = /^(host|path|query|url)(\w+)$/.exec(name) ?? []
    const isWholeHost = part === "host" && (kind === "Equals" || kind === "Prefix")
    return textTests[kind]?.((parts[part] ?? "").slice(isWholeHost ? 1 : 0), String(wanted)) ?? true
  })
}

const passes = (filter: unknown, [details]: ReadonlyArray<unknown>): boolean => {
  const { url: filters } = (filter ?? {}) as { url?: ReadonlyArray<UrlFilter> }
  const { url } = (details ?? {}) as { url?: string }
  return !Array.isArray(filters) || url === undefined || filters.some((one) => matchesUrl(one, url))
}

const run = (listener: Listener, args: ReadonlyArray<unknown>): unknown => {
  try {
    return listener(...args)
  } catch (cause) {
    console.error("Error in event handler:", cause)
    return undefined
  }
}

/** `heard` runs when a listener is added. */
export const makeEvent = (heard: () => void = () => {}): EventSource => {
  const listeners = new Map<Listener, unknown>()
  return {
    event: {
      addListener: (listener, filter) => {
        // Nothing happens then.
        if (typeof listener !== "function") return
        listeners.set(listener, filter)
        heard()
      },
      removeListener: (listener) => void listeners.delete(listener),
      hasListener: (listener) => listeners.has(listener),
      hasListeners: () => listeners.size > 0,
    },
    fire: (args) =>
      [...listeners].filter(([, filter]) => passes(filter, args)).map(([listener]) => run(listener, args)),
  }
}
