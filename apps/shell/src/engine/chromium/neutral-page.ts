/*
 * Supplies do-nothing answers for the operations of a Page, to be spread into the records of
 * things that are not web pages. Whoever builds such a record must spread these first and put its
 * own members after them, or the neutral ones would win. Queries give empty or false values,
 * commands return without effect, and only taking a picture fails.
 */
import { CaptureFailed, type Page } from "@ferrune/engine"
import { Effect } from "effect"

const nothing = () => {}
const no = () => false

/** The operations of a page that is no web page, which has no use for them: each is harmless. */
export const neutralPage = (what: string) =>
  ({
    handle: nothing,
    title: () => "",
    isLoading: no,
    isAudible: no,
    isMuted: no,
    setMuted: nothing,
    zoom: () => 1,
    setZoom: nothing,
    load: nothing,
    loadAndWait: () => Effect.void,
    restore: nothing,
    history: () => ({ entries: [], index: 0 }),
    forgetHistory: nothing,
    canGoBack: no,
    canGoForward: no,
    goBack: nothing,
    goForward: nothing,
    setBackgroundThrottling: nothing,
    find: () => -1,
    stopFinding: nothing,
    print: nothing,
    isDevToolsOpen: no,
    inspectElement: nothing,
    copyImageAt: nothing,
    replaceMisspelling: nothing,
    learnSpelling: nothing,
    openLink: nothing,
    startDrag: nothing,
    invalidate: nothing,
    capture: Effect.fail(new CaptureFailed({ cause: `${what} is not pictured` })),
    // Fails with the same typed error as `capture`, so a caller handles it like a picture that
    // went wrong.
    snapshot: () => Effect.fail(new CaptureFailed({ cause: `${what} is not pictured` })),
    frames: () => [],
    devTools: undefined,
    reload: nothing,
    reloadIgnoringCache: nothing,
    forceReload: nothing,
    focus: nothing,
    send: nothing,
    openDevTools: nothing,
    url: () => "",
  }) satisfies Partial<Page>
