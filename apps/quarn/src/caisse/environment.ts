/**
 * The page that the till runs in. It touches nothing else of the outside, so that it runs the same in a register's page,
 * in the training page's document in memory, and in tests.
 */
export interface TillEnvironment {
  readonly window: TillWindow
  readonly document: TillDocument
  /**
   * Both members may be missing, so a caller needs a way to go on without locks and without
   * knowing whether it is online.
   */
  readonly navigator: { readonly onLine?: boolean; readonly locks?: TillLocks }
  readonly history: { readonly replaceState?: (data: unknown, unused: string, url: string) => void }
  readonly location: { readonly search: string; readonly pathname: string; href?: string }
  readonly localStorage: TillStorage
  readonly sessionStorage: TillStorage
  /**
   * Resolves for refusals as well: there is no ok flag here, so a caller has to look at the
   * status.
   */
  readonly fetch: (address: string, request?: TillRequest) => Promise<TillResponse>
  readonly setInterval: (run: () => void, millis: number) => unknown
  readonly setTimeout: (run: () => void, millis: number) => unknown
  /**
   * Takes back what setTimeout returned, which is unknown because hosts differ in what they hand
   * out: a number in browsers, an object in Node.
   */
  readonly clearTimeout: (timer: unknown) => void
  readonly requestAnimationFrame: (run: () => void) => unknown
  readonly crypto?: TillRandom | undefined
}

/** Runs one after the other, among all tabs, what asks for the same name. */
export interface TillLocks {
  /**
   * The name stays taken until the promise of run settles, so asking for the same name inside run
   * and awaiting it would wait forever.
   */
  readonly request: <Result>(name: string, run: () => Promise<Result>) => Promise<Result>
}

export interface TillStorage {
  readonly getItem: (key: string) => string | null
  /**
   * Browsers throw here when the storage is full or blocked, so a write can fail where a read
   * works.
   */
  readonly setItem: (key: string, value: string) => void
}

export interface TillRandom {
  /**
   * Fills the given array in place, as Web Crypto does; the returned array is that same one.
   */
  readonly getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => Uint8Array
}

export interface TillRequest {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string
  readonly signal?: AbortSignal
  /**
   * The single permitted value keeps cookies from going to another origin.
   */
  readonly credentials?: "same-origin"
}

export interface TillResponse {
  readonly status: number
  /**
   * Rejects when the body is not JSON, and the result is unknown, so its shape must be checked
   * before use.
   */
  readonly json: () => Promise<unknown>
}

/** An element as the till uses it. A document in memory has neither sizes nor focus. */
export interface TillElement {
  id: string
  className: string
  /**
   * Assigned text is parsed as markup, so plain text has to be escaped before it gets here.
   */
  innerHTML: string
  textContent: string | null
  value?: string
  checked?: boolean
  disabled?: boolean
  readonly classList: { readonly contains: (name: string) => boolean }
  readonly getAttribute: (name: string) => string | null
  readonly setAttribute: (name: string, value: string) => void
  readonly closest: (selector: string) => TillElement | null
  readonly querySelector: (selector: string) => TillElement | null
  readonly querySelectorAll: (selector: string) => Iterable<TillElement>
  readonly addEventListener: (type: string, listener: (event: TillEvent) => void, capture?: boolean) => void
  readonly contains?: (other: TillElement | null) => boolean
  readonly tagName?: string
  /**
   * Undefined marks a document in memory: the drawing code then writes the whole markup instead of
   * morphing the nodes.
   */
  readonly ownerDocument?: unknown
  readonly scrollTop?: number
  readonly scrollHeight?: number
  readonly clientHeight?: number
  /**
   * With "nearest" the page scrolls only as far as needed, and not at all when the element is
   * already in view.
   */
  readonly scrollIntoView?: (options?: { readonly block: "nearest" }) => void
  readonly focus?: (options?: { readonly preventScroll?: boolean }) => void
  readonly click?: () => void
}

export interface TillEvent {
  readonly target: TillElement
  /** Of a click: which one in a row this is. */
  readonly detail?: number
  readonly preventDefault: () => void
  readonly stopPropagation: () => void
}

export interface TillPointerEvent extends TillEvent {
  readonly button: number
  /**
   * Distance since the previous move event, not a position, so a drag has to add these up.
   */
  readonly movementX: number
  readonly movementY: number
}

export interface TillKeyEvent extends TillEvent {
  readonly key: string
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly altKey: boolean
  /**
   * True while an input method is still composing a character; such keys belong to the text, not
   * to shortcuts.
   */
  readonly isComposing: boolean
}

export interface TillDocument {
  readonly documentElement: TillElement
  readonly getElementById: (id: string) => TillElement | null
  readonly addEventListener: (type: string, listener: (event: TillKeyEvent) => void, capture?: boolean) => void
  readonly activeElement?: TillElement | null
}

/** The page's window. Everything optional belongs to a host that may or may not be there. */
export interface TillWindow {
  readonly matchMedia: (query: string) => { readonly matches: boolean }
  readonly innerWidth?: number
  readonly innerHeight?: number
  readonly self?: unknown
  readonly top?: unknown
  readonly parent?: { readonly postMessage: (message: unknown, origin: string) => void }
  readonly location?: { readonly origin: string }
  readonly crypto?: TillRandom
  readonly localStorage: TillStorage
  /**
   * An event of type never lets listeners with any event parameter be passed, at the price that
   * the compiler does not match them to the type string.
   */
  readonly addEventListener: (type: string, listener: (event: never) => void) => void
  readonly dispatchEvent?: (event: Event) => boolean
  readonly print?: () => void
  readonly zintToast?: (message: string, kind: string) => void
  readonly CaisseOffline?: OfflineModule
  readonly caisseAndroid?: { readonly print?: (document: unknown) => unknown }
  readonly caisseDesktop?: { readonly print?: () => unknown }
  readonly caisseHW?: { readonly scan?: { readonly active?: () => unknown } }
  readonly qevPricingTill?: { readonly on?: () => unknown }
  readonly __toggleTheme?: () => void
  readonly __posPath?: () => string
  /**
   * The only entry here that can be assigned: any name that starts with qev, read back as unknown.
   */
  [published: `qev${string}`]: unknown
}

interface OfflineModule {
  readonly ready?: Promise<unknown>
  readonly status?: () => {
    readonly pending?: unknown
    readonly fork?: unknown
    readonly recovered?: unknown
    readonly storeOk?: unknown
  }
}
