/*
 * Builds the engine-neutral Page record around a native page. The record is put together from
 * groups of operations for navigation, scripts, pictures and tools, which all close over the same
 * native page and read its state when called, so nothing here goes stale. pageOf is the way in: it
 * returns the registered record if there is one, and otherwise builds it, registers it and
 * attaches the listeners for media messages and wheel zoom. Many operations check first whether
 * the native page is destroyed, since records can outlive it.
 */
import { CaptureFailed, type Page, type PageHandlers, ScriptFailed } from "@ferrune/engine"
import {
  ConsoleWatch,
  capturePng,
  captureSnapshot,
  copyImage,
  endIfHanging,
  endScripts,
  FindInPage,
  forceReload,
  type NativePage,
  offerFileInFrame,
  pdfTextOf,
  processIdOf,
  runInFrame,
  runIsolated,
  ShownClient,
  unlessGone,
} from "@ferrune/platform"
import { Channel, withoutCredentials, zoomedFactor } from "@ferrune/protocol"
import { Effect } from "effect"
import { ConsoleRecorder } from "./console-recorder.ts"
import { devToolsOf } from "./devtools-client.ts"
import { frameOf } from "./frames.ts"
import { messages } from "./messages.ts"
import { pages } from "./natives.ts"
import { eventsOf } from "./page-events.ts"

/**
 * Makes the console recorder of a page. The recorder gets a way to read the current address and a
 * way to start a ConsoleWatch, which returns the function that stops it.
 */
const recorderOf = (native: NativePage): ConsoleRecorder => {
  const recorder = new ConsoleRecorder(
    () => native.url,
    (tell) => {
      const watch = new ConsoleWatch(native, native.pages.devtools, tell)
      return () => watch.stop()
    },
  )
  native.on("event", (event) => {
    // Only a new document in the main frame counts as a navigation for the recorder; moves within
    // the same document and loads in subframes leave it alone.
    if (event._tag === "StartedNavigation" && event.mainFrame && !event.sameDocument) recorder.navigate(native.url)
    // Where the page goes by itself is known only now.
    if (event._tag === "Navigated") recorder.ask("read")
  })
  return recorder
}

const pictures = (native: NativePage): Pick<Page, "capture" | "snapshot"> => {
  const picture = (take: () => Promise<Uint8Array | undefined>) =>
    Effect.tryPromise({
      // The check runs each time the effect is run, not when the record is built, so the `capture`
      // value can be used again and fails as CaptureFailed once the page is closed.
      try: () => (native.isDestroyed ? Promise.reject(new Error("The page is closed")) : take()),
      catch: (cause) => new CaptureFailed({ cause }),
    })
  return {
    capture: picture(() => capturePng(native)),
    snapshot: (maxWidth) => picture(() => captureSnapshot(native, maxWidth)),
  }
}

const scripts = (native: NativePage): Pick<Page, "frames" | "run" | "runIsolated" | "pdfText"> => {
  const script = (run: () => Promise<unknown>) =>
    Effect.tryPromise({ try: run, catch: (cause) => new ScriptFailed({ cause }) })
  // Waits until the page is opened and looks up the main frame anew for each script, so a script
  // asked for early is held back rather than lost.
  const main = async () => (await native.opened()).tree.main
  return {
    frames: () => native.frames.map((frame) => frameOf(native, frame)),
    run: (code, userGesture) => script(async () => runInFrame(await main(), code, userGesture)),
    runIsolated: (world, code, patience) =>
      script(async () => runIsolated(await main(), `world-${world}`, code, patience)),
    pdfText: Effect.tryPromise({ try: () => pdfTextOf(native), catch: (cause) => new ScriptFailed({ cause }) }),
  }
}

const navigation = (native: NativePage) =>
  ({
    // Credentials are taken out of the address here, as they are for the addresses in the page's
    // events.
    url: () => withoutCredentials(native.url),
    title: () => native.title,
    isLoading: () => native.isLoading,
    load: (url) => void native.load(url),
    // Differs from `load` only in the `false` that it hands to the native load.
    lead: (url) => void native.load(url, false),
    openLink: (url) => native.openLink(url),
    loadAndWait: (url) =>
      Effect.promise(() => {
        const loaded = native.load(url)
        // The load is started first, and then the program is noted as the one who acted last.
        // Plain `load` leaves no such note, so its callers have to use `noteProgram` for that.
        native.lastAct.byProgram()
        return loaded
      }),
    restore: (history) => native.restore(history),
    history: () => native.history,
    forgetHistory: () => native.forgetHistory(),
    canGoBack: () => native.history.index > 0,
    // With three entries and index 1, 1 < 2 allows a step forward; at index 2 it does not. An
    // empty history gives 0 < -1, which is false too.
    canGoForward: () => native.history.index < native.history.entries.length - 1,
    goBack: () => native.step(-1),
    goForward: () => native.step(1),
    reload: () => native.reload(),
    reloadIgnoringCache: () => native.reload(true),
    forceReload: () => void forceReload(native),
    noteProgram: () => native.lastAct.byProgram(),
    isPrograms: () => native.lastAct.doing !== undefined,
    endIfHanging: Effect.promise((signal) => endIfHanging(native, signal)),
    // Adds a guard to the page's set and returns the function that removes it. The set compares by
    // identity, so the same function added twice is held once, and the first removal takes it out.
    guardRequests: (mayRequest) => {
      native.lastAct.guards.add(mayRequest)
      return () => void native.lastAct.guards.delete(mayRequest)
    },
    endScripts: Effect.promise(() => endScripts(native)),
  }) satisfies Partial<Page>

const tools = (native: NativePage) => {
  const { developerTools } = native.pages
  const search = new FindInPage(native)
  return {
    // A destroyed page answers -1, the same value that pages without any search give.
    find: (text, forward, findNext) => (native.isDestroyed ? -1 : search.find(text, forward, findNext)),
    stopFinding: (selection) => search.stop(selection),
    print: () => native.print(),
    isDevToolsOpen: () => developerTools.isOpen(native),
    openDevTools: () => void unlessGone(developerTools.open(native)),
    inspectElement: (x, y) => void unlessGone(developerTools.inspect(native, x, y)),
    copyImageAt: () => void unlessGone(copyImage(native)),
    replaceMisspelling: (word) => native.menus.replaceWord(word),
    // A destroyed page short-circuits, so the word is not learned then.
    learnSpelling: (word) => void (native.isDestroyed || native.pages.spelling.learn(native.partition, word)),
    // Without a frame there is nothing to drag from, and the call does nothing. The icon that
    // callers may pass is not used here.
    startDrag: (path) => void (native.frame && unlessGone(offerFileInFrame(native.frame.tree.main, path))),
    // A page is drawn anew for each picture.
    invalidate: () => {},
    devTools: devToolsOf(new ShownClient(native, () => native.pages.devtools), {
      isOver: () => native.isDestroyed,
      onEnd: (hear) => native.on("event", ({ _tag }) => void (_tag === "Destroyed" && hear())),
    }),
  } satisfies Partial<Page>
}

/** What the media bridge in the page says. */
const passOnMessages = (native: NativePage, page: Page): void => {
  // Every message is marked as coming from the main frame and not from an interface document,
  // whichever activity report caused it.
  const tell = (channel: string, payload: unknown) =>
    messages.emit(channel, { page, fromMainFrame: true, fromUiDocument: false, payload })
  native.activity.on("media", (report) => tell(Channel.media, report))
  native.activity.on("backToTab", () => tell(Channel.backToTab, undefined))
}

const zoomByWheel = (native: NativePage): void => {
  native.on("wheelZoom", (direction) => {
    // The new factor is set before the event is told, so whoever hears ZoomedByWheel and reads the
    // zoom finds the changed one.
    native.setZoom(zoomedFactor(native.zoom, direction))
    native.tell({ _tag: "ZoomedByWheel" })
  })
}

/** The engine-neutral record of a page: the same one for as long as the page lives. */
export const pageOf = (native: NativePage): Page => {
  // The early return also keeps the listeners below from being attached twice to one native page,
  // which would double its messages and zoom steps.
  const known = pages.recordOf(native)
  if (known) return known
  const recorder = recorderOf(native)
  const page: Page = {
    ...navigation(native),
    ...scripts(native),
    ...pictures(native),
    ...tools(native),
    agencyConsole: recorder.ask,
    id: native.id,
    events: eventsOf(native, pageOf),
    handle: (handlers: PageHandlers) => {
      native.handlers = handlers
    },
    isDestroyed: () => native.isDestroyed,
    isInUse: () => native.isInUse,
    holdsWork: () => native.holdsWork,
    isTouched: () => native.activity.isTouched,
    hasUsersText: () => native.hasUsersText,
    isOpeners: () => native.isOpeners,
    processId: () => native.frame && processIdOf(native.frame.tree),
    // A destroyed page counts as neither audible nor muted, and its zoom as 1, without the native
    // page being asked.
    isAudible: () => !native.isDestroyed && native.isAudible,
    isMuted: () => !native.isDestroyed && native.isMuted,
    setMuted: (muted) => native.setMuted(muted),
    zoom: () => (native.isDestroyed ? 1 : native.zoom),
    setZoom: (factor) => native.setZoom(factor),
    focus: () => native.focus(),
    close: (askFirst) => native.close(askFirst),
    objectsToClosing: async () => {
      // The page is asked only if it has a document, is not already leaving and its frame has not
      // crashed. A missing frame gives `undefined === false`, so it counts as unable to answer and
      // the result is false: no objection.
      const { hasDocument, isLeaving } = native.navigation
      // None of the others would answer.
      const answers = hasDocument && !isLeaving && native.frame?.session.isCrashed === false
      return answers && native.leaving.objectsToClosing()
    },
    setBackgroundThrottling: (throttled) => native.setThrottled(throttled),
    send: (channel, payload) => {
      // This is the one channel that a web page takes messages on; whatever is sent on others is
      // dropped.
      if (channel === Channel.mediaAction) native.activity.act(String(payload))
    },
  }
  pages.register(page, native)
  passOnMessages(native, page)
  zoomByWheel(native)
  return page
}
