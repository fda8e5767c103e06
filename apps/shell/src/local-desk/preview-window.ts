/*
 * Loads one local address in three confined views side by side, each zoomed so that its page lays
 * out at its full width. The port is checked first; then the window and its views are made, placed
 * and loaded, and the window is presented once each first load has succeeded. The views live in a
 * scope forked from the caller's, which ends when the window closes.
 */
import { type Engine, forEachEvent, type HostWindow, type View, type WindowHost } from "@ferrune/engine"
import { Effect, Exit, Option, Scope, Stream } from "effect"
import { validPort } from "./port.ts"

const WIDTHS = [1280, 768, 390]
const GAP = 8
const ALL_WIDTHS = WIDTHS.reduce((sum, width) => sum + width, 0)
/**
 * One gap before each pane and one after the last: 8 × 4 = 32.
 */
const ALL_GAPS = GAP * (WIDTHS.length + 1)
const PATIENCE = "30 seconds"

export interface PreviewOptions {
  readonly engine: Pick<Engine["Service"], "createConfinedView">
  readonly windows: Pick<WindowHost["Service"], "createWindow">
  readonly present: (window: HostWindow) => void
  readonly runFork: (task: Effect.Effect<unknown>) => unknown
  /** No preview outlives it. */
  readonly scope: Scope.Scope
}

/** Lays the panes beside each other, each scaled to its share of the window. */
const arrange = (window: HostWindow, panes: ReadonlyArray<View>): void => {
  const { width, height } = window.contentSize()
  // A window without a size would give a negative scale, so the panes keep the bounds they have.
  if (width === 0 || height === 0) return
  // At a content width of 1550 this is (1550 − 32) / 2438, about 0.623, which makes the panes 797,
  // 478 and 243 wide.
  const scale = (width - ALL_GAPS) / ALL_WIDTHS
  let x = GAP
  panes.forEach((pane, index) => {
    const full = WIDTHS[index] ?? 0
    const shown = Math.round(full * scale)
    pane.setBounds({ x, y: GAP, width: shown, height: height - 2 * GAP })
    // Taken from the rounded width, so that the page still sees its full width: 797 / 1280 for the
    // first pane.
    pane.page.setZoom(shown / full)
    x += shown + GAP
  })
}

/** Whether the page's first load succeeds. */
const loads = ({ page }: View, url: string) => {
  const outcome = page.events.pipe(
    Stream.filter((event) => event._tag === "FinishedLoad" || (event._tag === "LoadFailed" && event.mainFrame)),
    Stream.runHead,
    Effect.map((first) => Option.getOrUndefined(first)?._tag === "FinishedLoad"),
  )
  // Runs beside the watcher above and not before it, or a quick first event could be missed.
  const start = Effect.sync(() => page.load(url))
  return Effect.map(Effect.all([outcome, start], { concurrency: "unbounded" }), ([isLoaded]) => isLoaded)
}

/** Shows a development server of this machine in three widths at once, in a window that reaches nothing else. */
export const makePreviews = ({ engine, windows, present, runFork, scope }: PreviewOptions) =>
  Effect.fnUntraced(function* (port: string) {
    if (!validPort(port)) return yield* Effect.fail(new Error("Invalid port"))
    const host = `127.0.0.1:${port}`
    const own = yield* Scope.fork(scope)
    const window = windows.createWindow({
      title: `Ferrune · Zint     ${WIDTHS.map((width) => `${width} px`).join("   /   ")}`,
      size: { width: 1550, height: 840 },
      minimumSize: { width: 850, height: 450 },
    })
    const end = Scope.close(own, Exit.void)
    runFork(forEachEvent(window.events, ({ _tag }) => (_tag === "Closed" ? end : Effect.void), "A preview's window"))

    const panes = yield* Effect.forEach(WIDTHS, () => engine.createConfinedView(host)).pipe(Scope.provide(own))
    for (const pane of panes) window.addView(pane)
    const place = () => arrange(window, panes)
    place()
    window.onResize(place)

    // When time runs out, the result is a single false, so a slow server takes the same way out as
    // a failed load.
    const loaded = yield* Effect.forEach(panes, (pane) => loads(pane, `http://${host}/`), {
      concurrency: "unbounded",
    }).pipe(Effect.timeoutOrElse({ duration: PATIENCE, orElse: () => Effect.succeed([false]) }))
    if (window.isDestroyed() || !loaded.every(Boolean)) {
      // Closing also brings the `Closed` event, which ends the scope and the views with it.
      window.close()
      return yield* Effect.fail(new Error("Preview unavailable"))
    }
    place()
    present(window)
  })
