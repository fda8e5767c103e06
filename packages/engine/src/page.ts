import type { Effect, Stream } from "effect"
import type { CaptureFailed, DevToolsFailed, ScriptFailed } from "./errors.ts"
import type { PageEvent } from "./page-event.ts"

/** Identifies a page within the run: positive for Chromium pages, negative for WebKit pages. */
export type PageId = number

export interface HistoryEntry {
  readonly url: string
  readonly title: string
  /** The engine's own page state (scroll position, form contents), opaque to all others. */
  readonly state?: string | undefined
}

export interface PageHistory {
  readonly entries: ReadonlyArray<HistoryEntry>
  readonly index: number
}

/**
 * Agrees to a request for a document. `from` is the address of the one that leads there; `doing` is the same for all that follows from
 * what a program did in one page.
 */
export type RequestGuard = (url: string, from: string, doing: object) => Promise<boolean>

export type Verdict = "Allow" | "Deny"
export type Disposition = "NewWindow" | "ForegroundTab" | "BackgroundTab" | "Other"

/** What a page asks its owner. The page waits for each answer. */
export interface PageHandlers {
  /** A navigation of the main frame that the page itself starts, and any redirect of the main frame. */
  readonly navigate?: (url: string) => Verdict
  readonly openWindow?: (url: string, disposition: Disposition) => Verdict
  /**
   * True swallows the key before the page sees it. Command+K or Control+K arrives as `FerruneCommand`. Asked for Escape and
   * whatever runs commands. Typing and editing stay in the page: holding a key takes three times as long to bring it there.
   */
  readonly keyDown?: (key: string) => boolean
  /** The page objects to being left or closed; true leaves anyway. The signal takes the question back. */
  readonly beforeUnload?: (signal?: AbortSignal) => boolean | Promise<boolean>
}

export interface Frame {
  /** The page's own, in which all others stand. */
  readonly isMain: boolean
  /** Empty when the frame is gone. */
  readonly url: () => string
  readonly isDestroyed: () => boolean
  readonly run: (code: string, userGesture?: boolean) => Effect.Effect<unknown, ScriptFailed>
  readonly domReady: Effect.Effect<void>
  /** Another one for each document that the frame shows. */
  readonly document: () => object
  /** Gives the present document one style sheet, in place of the last, which its page neither sees nor can refuse. */
  readonly style: (css: string) => Effect.Effect<void, ScriptFailed>
}

export type DevToolsEvent =
  { readonly _tag: "Message"; readonly method: string; readonly params: unknown } | { readonly _tag: "Detached" }

/**
 * A frame as a program reaches it that drives the page, in whatever process it lives. Its expressions are run in a world that
 * shares the frame's document, but none of its scripts.
 */
export interface DrivenFrame {
  readonly id: string
  /** Another one for each document that the frame shows; nothing when the frame is gone. */
  readonly document: () => object | undefined
  /** Gives an expression's value. `node` in it is the one that an event told of by this number. */
  readonly run: (expression: string, node?: number) => Effect.Effect<unknown, DevToolsFailed>
  /** The frame that an element shows. */
  readonly frameOf: (element: string) => Effect.Effect<DrivenFrame | undefined, DevToolsFailed>
  /** False when there is no such field. */
  readonly giveFiles: (field: string, files: ReadonlyArray<string>) => Effect.Effect<boolean, DevToolsFailed>
}

export interface DevToolsClient {
  readonly isAttached: () => boolean
  readonly attach: Effect.Effect<void, DevToolsFailed>
  readonly detach: () => void
  readonly send: (method: string, params?: object) => Effect.Effect<unknown, DevToolsFailed>
  /** Of what the page shows; nothing while it isn't attached. */
  readonly mainFrame: () => DrivenFrame | undefined
  /** The addresses of the frame of that id and of those around it, without the page's. */
  readonly urlsAround: (frame: string) => ReadonlyArray<string>
  readonly events: Stream.Stream<DevToolsEvent>
}

/**
 * Lets the memory saver stop a page that stays in memory. Those of Chromium offer none: a page that is stopped from outside keeps
 * the locks and databases for which other pages of its site wait.
 */
export interface Freezing {
  readonly isFrozen: () => boolean
  readonly freeze: () => void
  readonly resume: () => void
}

/** One page. Every operation may be called on a destroyed page: it then does nothing and gives a neutral answer. */
export interface Page {
  readonly agencyConsole?: (mode: string) => string
  readonly id: PageId
  readonly events: Stream.Stream<PageEvent>
  readonly handle: (handlers: PageHandlers) => void
  readonly isDestroyed: () => boolean
  readonly url: () => string
  /** Nothing has come from its address yet, and the page that opened it can fill the blank document that is there. */
  readonly isOpeners?: () => boolean
  readonly title: () => string
  readonly isLoading: () => boolean
  /** Media playing, being captured, unsaved input, or a frame in use: the page must not be put to sleep. */
  readonly isInUse?: () => boolean
  /** Text, chosen files or a call would be lost if it loaded anew. */
  readonly holdsWork?: () => boolean
  /** The user has typed or clicked in the documents that it shows, not only a program that drives it. */
  readonly isTouched?: () => boolean
  /** The user has typed something there that isn't sent, and not only a program. */
  readonly hasUsersText?: () => boolean
  readonly processId?: () => number | undefined
  readonly isAudible: () => boolean
  readonly isMuted: () => boolean
  readonly setMuted: (muted: boolean) => void
  readonly zoom: () => number
  readonly setZoom: (factor: number) => void
  readonly load: (url: string) => void
  /** The same by somebody else than the user: its address counts only once the page is there. */
  readonly lead?: (url: string) => void
  /** The page opens the address in a new tab behind it, as it would by a link of its own. */
  readonly openLink: (url: string) => void
  /** For programs. */
  readonly loadAndWait: (url: string) => Effect.Effect<void>
  readonly restore: (history: PageHistory) => void
  readonly history: () => PageHistory
  readonly forgetHistory: () => void
  readonly canGoBack: () => boolean
  readonly canGoForward: () => boolean
  readonly goBack: () => void
  readonly goForward: () => void
  readonly reload: () => void
  readonly reloadIgnoringCache: () => void
  readonly forceReload: () => void
  /** For a page that is about to be left or loaded again: one that hangs keeps the next from coming, unless it is ended. */
  readonly endIfHanging?: Effect.Effect<void>
  /**
   * A program does something in the page. What follows is its doing, in whatever frame or window it happens, until the user does
   * something there. Loads that are waited for, presses and answers to dialogs count by themselves.
   */
  readonly noteProgram?: () => void
  /** Whether a program acted last in the page, or where the page was opened, and not the user. */
  readonly isPrograms?: () => boolean
  /** No request for a document that is a program's doing goes out before it was agreed to, until the answer is called. */
  readonly guardRequests?: (mayRequest: RequestGuard) => () => void
  /** Ends what runs in the page at the moment, be it without end. */
  readonly endScripts?: Effect.Effect<void>
  readonly focus: () => void
  readonly close: (askFirst?: boolean) => void
  /** Whether the user would be asked about the page if it closed now. */
  readonly objectsToClosing?: () => Promise<boolean>
  readonly setBackgroundThrottling: (throttled: boolean) => void
  readonly send: (channel: string, payload: unknown) => void
  /** The request's id, which its `FoundInPage` events carry; -1 when destroyed. */
  readonly find: (text: string, forward: boolean, findNext: boolean) => number
  readonly stopFinding: (selection: "Keep" | "Clear") => void
  readonly print: () => void
  readonly isDevToolsOpen: () => boolean
  readonly openDevTools: (detached?: boolean) => void
  readonly inspectElement: (x: number, y: number) => void
  readonly copyImageAt: (x: number, y: number) => void
  readonly replaceMisspelling: (word: string) => void
  readonly learnSpelling: (word: string) => void
  readonly startDrag: (path: string, icon?: Uint8Array) => void
  readonly invalidate: () => void
  readonly capture: Effect.Effect<Uint8Array | undefined, CaptureFailed>
  readonly snapshot: (maxWidth: number) => Effect.Effect<Uint8Array | undefined, CaptureFailed>
  readonly frames: () => ReadonlyArray<Frame>
  readonly run: (code: string, userGesture?: boolean) => Effect.Effect<unknown, ScriptFailed>
  /** Gives an expression's value. `patience` is in milliseconds; 0 waits for the answer as long as the document lives. */
  readonly runIsolated: (world: number, expression: string, patience?: number) => Effect.Effect<unknown, ScriptFailed>
  /** What a PDF in the page says, where the engine can tell. */
  readonly pdfText?: Effect.Effect<string | undefined, ScriptFailed>
  readonly devTools: DevToolsClient | undefined
  readonly freezing?: Freezing
}
