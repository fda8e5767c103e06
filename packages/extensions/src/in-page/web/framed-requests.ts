/**
 * Sends asynchronous HTTP requests to other origins through `fetch`, while the native
 * `XMLHttpRequest` still provides states and events. `open` notes such a request, `send` fetches
 * it, and the native object then reads the fetched body from a blob address. Status, final address
 * and headers come from the kept `Response`, as those of the blob would say nothing of the site.
 */
const NOWHERE = "blob:"

interface Asked {
  readonly method: string
  readonly url: string
  readonly headers: Headers
}

/** What it tells of an answer, and how that calls it. */
const TOLD = { status: "status", statusText: "statusText", responseURL: "url" } as const

/**
 * Chromium takes an extension's page in a web page's frame for a stranger, to whom other sites don't answer. So `XMLHttpRequest`
 * asks by `fetch`, which has a way of its own, and reads what that brought.
 */
export const requestByFetch = (): void => {
  const { prototype } = XMLHttpRequest
  const { open, setRequestHeader, send, abort, getResponseHeader, getAllResponseHeaders } = prototype
  const asked = new WeakMap<XMLHttpRequest, Asked>()
  const waiting = new WeakSet<XMLHttpRequest>()
  const answers = new WeakMap<XMLHttpRequest, Response>()

  const read = (request: XMLHttpRequest, address: string) => {
    // From here on the native request is under way, and `abort` needs no substitute for it.
    waiting.delete(request)
    open.call(request, "GET", address, true)
    send.call(request)
  }

  const receive = async (request: XMLHttpRequest, own: Asked, body: XMLHttpRequestBodyInit | null) => {
    const credentials = request.withCredentials ? "include" : "omit"
    // A failed fetch becomes undefined rather than a rejection, and ends as a native error below.
    const answer = await fetch(own.url, { ...own, body, credentials }).catch(() => undefined)
    const content = await answer?.blob().catch(() => undefined)
    // `abort` or another `open` has dropped or replaced the note meanwhile, so this answer is
    // outdated.
    if (asked.get(request) !== own) return
    if (answer) answers.set(request, answer)
    // Without content the native request reads an address that leads to nothing, which makes it
    // fail with its usual events.
    const address = content ? URL.createObjectURL(content) : NOWHERE
    request.addEventListener("loadend", () => URL.revokeObjectURL(address), { once: true })
    read(request, address)
  }

  Object.assign(prototype, {
    open(this: XMLHttpRequest, method: string, url: string, isAsync = true, ...signIn: Array<string>) {
      const { href, origin, protocol } = new URL(url, document.baseURI)
      // Synchronous requests stay native, since `fetch` can't block.
      const isForeign = isAsync && origin !== location.origin && /^https?:$/.test(protocol)
      asked.delete(this)
      answers.delete(this)
      open.call(this, method, url, isAsync, ...signIn)
      if (isForeign) asked.set(this, { method, url: href, headers: new Headers() })
    },
    setRequestHeader(this: XMLHttpRequest, name: string, value: string) {
      // The native call comes first, so a name or state that it refuses throws before anything is
      // noted.
      setRequestHeader.call(this, name, value)
      asked.get(this)?.headers.append(name, value)
    },
    send(this: XMLHttpRequest, body: XMLHttpRequestBodyInit | null = null) {
      const own = asked.get(this)
      if (own === undefined) return send.call(this, body)
      waiting.add(this)
      // `fetch` rejects a GET or HEAD that has a body, where `XMLHttpRequest` ignores it.
      void receive(this, own, /^(GET|HEAD)$/i.test(own.method) ? null : body)
    },
    abort(this: XMLHttpRequest) {
      asked.delete(this)
      // Only what it has begun to read it tells of as aborted.
      if (waiting.has(this)) read(this, NOWHERE)
      abort.call(this)
    },
    getResponseHeader(this: XMLHttpRequest, name: string) {
      const found = getResponseHeader.call(this, name)
      return this.readyState < XMLHttpRequest.HEADERS_RECEIVED ? found : (answers.get(this)?.headers.get(name) ?? found)
    },
    getAllResponseHeaders(this: XMLHttpRequest) {
      const found = getAllResponseHeaders.call(this)
      const own = found && answers.get(this)?.headers
      return own ? [...own].map(([name, value]) => `${name}: ${value}\r\n`).join("") : found
    },
  })
  for (const [name, ofAnswer] of Object.entries(TOLD)) {
    const { get } = Object.getOwnPropertyDescriptor(prototype, name)!
    Object.defineProperty(prototype, name, {
      configurable: true,
      enumerable: true,
      get(this: XMLHttpRequest) {
        const found = get!.call(this)
        // A native 0 or empty text stands, as before the headers or after a failure. Otherwise the
        // blob's 200 gives way to, say, the site's 404.
        return found && (answers.get(this)?.[ofAnswer] ?? found)
      },
    })
  }
}
