/*
 * Builds partial `Page` objects that reach the engine through one page line. Scripts and captures
 * are requests, which wait for an answer and turn failures into errors of their kind. Navigation
 * and settings only queue commands, and answer questions from what is kept here or in the history
 * list and the load.
 */
import { CaptureFailed, type Page, ScriptFailed } from "@ferrune/engine"
import { Effect } from "effect"
import type { HistoryList } from "./history.ts"
import type { Load } from "./load.ts"
import type { PageLine } from "./page-line.ts"

const nothing = () => {}
const no = () => false

/** What these pages can't do and the browser can do without. */
export const UNAVAILABLE = {
  isAudible: no,
  isDevToolsOpen: no,
  stopFinding: nothing,
  setBackgroundThrottling: nothing,
  openDevTools: nothing,
  inspectElement: nothing,
  copyImageAt: nothing,
  replaceMisspelling: nothing,
  learnSpelling: nothing,
  startDrag: nothing,
  invalidate: nothing,
  devTools: undefined,
} satisfies Partial<Page>

export const requests = (line: PageLine) => {
  const script = (code: string, world?: number) =>
    Effect.mapError(line.request({ op: "script", code, world }), (cause) => new ScriptFailed({ cause }))
  // An answer that isn't text becomes undefined, so a capture can succeed without a picture.
  const picture = (maxWidth?: number) =>
    line.request({ op: "capture", maxWidth }).pipe(
      Effect.map((value) => (typeof value === "string" ? Uint8Array.from(Buffer.from(value, "base64")) : undefined)),
      Effect.mapError((cause) => new CaptureFailed({ cause })),
    )
  return {
    run: (code) => script(code),
    runIsolated: (world, code) => script(code, world),
    capture: picture(),
    snapshot: picture,
  } satisfies Partial<Page>
}

export const navigation = (line: PageLine, list: HistoryList, load: Load) => {
  const navigate = (url: string, index?: number) => {
    // A closed line drops commands, so a load started for one would have nothing to finish it.
    if (!line.isOpen()) return
    // Callers that wait for the last load are done waiting.
    load.settle()
    load.start()
    list.aimAt(index)
    // The list keeps its index until the page commits, so the offset counts from the entry still
    // shown: from index 3 to index 1 it is -2.
    line.queue({ op: "navigate", url, offset: index === undefined ? undefined : index - list.current().index })
  }
  const travel = (index: number) => {
    // An index outside the list finds no entry, so going back from the first one does nothing.
    const entry = list.current().entries[index]
    if (entry) navigate(entry.url, index)
  }
  const step = (by: number) => () => travel(list.current().index + by)
  // An empty list has index -1. Aiming there would make the commit throw, while undefined makes it
  // add an entry.
  const shownIndex = () => (list.current().index < 0 ? undefined : list.current().index)
  const loadAgain = () => navigate(list.url(), shownIndex())
  return {
    url: list.url,
    title: list.title,
    isLoading: load.isLoading,
    load: (url) => navigate(url),
    loadAndWait: (url) =>
      Effect.suspend(() => {
        // Checked when the effect runs: `navigate` starts nothing on a closed line, and the wait
        // after it might never end.
        if (!line.isOpen()) return Effect.void
        navigate(url)
        return load.settled
      }),
    history: list.current,
    restore: (history) => {
      // Replaced first, because `travel` looks the address up in the list; the offset sent is then
      // 0.
      list.replace(history)
      travel(history.index)
    },
    forgetHistory: list.forget,
    canGoBack: () => list.current().index > 0,
    canGoForward: () => list.current().index + 1 < list.current().entries.length,
    goBack: step(-1),
    goForward: step(1),
    reload: () => {
      // Without this aim the commit would add a new entry and cut off those that follow the
      // current one.
      list.aimAt(shownIndex())
      line.queue({ op: "reload" })
    },
    reloadIgnoringCache: loadAgain,
    forceReload: loadAgain,
  } satisfies Partial<Page>
}

export const settings = (line: PageLine) => {
  let [isMuted, zoom] = [false, 1]
  return {
    isMuted: () => isMuted,
    setMuted: (value) => {
      isMuted = value
      line.queue({ op: "mute", value })
    },
    zoom: () => zoom,
    setZoom: (value) => {
      zoom = value
      line.queue({ op: "zoom", value })
    },
  } satisfies Partial<Page>
}
