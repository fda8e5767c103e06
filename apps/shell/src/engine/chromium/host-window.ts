/*
 * Gives a native window an engine-neutral record, with a stream for its events and methods that
 * pass on to the native object. Records are kept in the `windows` registry, so a window has one
 * record however often it is asked for. Views cross the border through the `views` registry in
 * both directions.
 */
import type { HostWindow, WindowEvent } from "@ferrune/engine"
import { type NativeWindow, whenKeysRest } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"
import { views, windows } from "./natives.ts"

/**
 * Maps native event names to the tags of the stream. "closed" is missing because it also has to
 * end the stream.
 */
const EVENTS = {
  maximized: "Maximized",
  focused: "Focused",
  blurred: "Blurred",
  minimized: "Minimized",
  hidden: "Hidden",
  enteredFullScreen: "EnteredFullScreen",
  leftFullScreen: "LeftFullScreen",
} as const

/**
 * Derived from the map, so a new entry there is listened to without another change.
 */
type EventName = keyof typeof EVENTS

const eventsOf = (window: NativeWindow): Stream.Stream<WindowEvent> =>
  Stream.callback<WindowEvent>((queue) => {
    // The tag goes in first, so that listeners hear "Closed" before the stream ends.
    const close = () => {
      Queue.offerUnsafe(queue, { _tag: "Closed" })
      Queue.endUnsafe(queue)
    }
    // A window that is already gone would send no "closed", and a stream begun now would wait for
    // it without end.
    if (window.isDestroyed) return Effect.sync(close)
    return Effect.acquireRelease(
      Effect.sync(() => [
        ...(Object.keys(EVENTS) as Array<EventName>).map((name) =>
          window.on(name, () => Queue.offerUnsafe(queue, { _tag: EVENTS[name] })),
        ),
        window.on("closed", close),
      ]),
      (stops) => Effect.sync(() => stops.forEach((stop) => stop())),
    )
  })

/** The engine-neutral record of a native window. */
export const hostWindowOf = (window: NativeWindow): HostWindow => {
  // Returning the known record keeps its identity, so callers can compare records.
  const known = windows.recordOf(window)
  if (known) return known
  const record: HostWindow = {
    events: eventsOf(window),
    guardClose: (guard) => window.guardClose(guard),
    beforeClose: (listener) => window.beforeClose(listener),
    onResize: (listener) => void window.on("resized", listener),
    addView: (view, index) => window.addView(views.nativeOf(view), index),
    removeView: (view) => window.removeView(views.nativeOf(view)),
    // Views without a record are left out, so this list can be shorter than the native one and its
    // positions can differ from those that `addView` takes.
    views: () => window.views.map((view) => views.recordOf(view)).filter((view) => view !== undefined),
    contentSize: () => ({ width: window.contentBounds.width, height: window.contentBounds.height }),
    contentBounds: () => window.contentBounds,
    setContentBounds: (bounds) => window.setContentBounds(bounds),
    isMinimized: () => window.isMinimized,
    isFullScreen: () => window.isFullScreen,
    setFullScreen: (fullScreen) => window.setFullScreen(fullScreen),
    // Only macOS draws window buttons of its own into the content.
    setButtonsVisible: () => {},
    setTranslucent: () => {},
    translucency: () => "Unsupported",
    keepDrawing: () => window.keepDrawing(),
    keepNotice: (text) => window.keepNotice(text),
    // A window without a host has nothing to wait for and resolves at once.
    whenKeysRest: async () => {
      if (window.host) await whenKeysRest(window.host)
    },
    minimize: () => window.minimize(),
    toggleMaximized: () => window.setMaximized(!window.isMaximized),
    setProgress: (progress) => window.setProgress(progress),
    show: () => window.show(),
    showInactive: () => window.showInactive(),
    bringBack: () => window.bringBack(),
    focus: () => window.focus(),
    activate: () => window.show(),
    close: () => window.close(),
    isDestroyed: () => window.isDestroyed,
    isVisible: () => window.isVisible,
  }
  // From here on `windows.recordOf` finds the record, which the certificate questions also rely on
  // to name their window.
  windows.register(record, window)
  return record
}
