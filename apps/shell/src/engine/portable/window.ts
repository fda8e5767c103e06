/*
 * Keeps the state of a native window on this side of the transport. Calls send commands with the
 * window's number straight away, and `receive` brings size, full screen, focus and closing back
 * from the engine. The getters answer from these local copies and never ask the engine. A call to
 * `close` and a "Close" event take the same path, so guards and listeners have their say in both
 * cases.
 */
import type { HostWindow, UiMessage, View, WindowEvent, WindowOptions } from "@ferrune/engine"
import { Channel } from "@ferrune/protocol"
import type { Command } from "./command.ts"
import { events } from "./event-bus.ts"
import type { Event, Transport } from "./transport.ts"

interface PortableWindow {
  readonly window: HostWindow
  readonly receive: (event: Event) => void
}

interface WindowOwner {
  /** The window got the keyboard, or lost it. */
  readonly setFocused: (window: HostWindow, isFocused: boolean) => void
  readonly isInterface: (view: View) => boolean
  readonly deliver: (channel: string, message: UiMessage) => void
  readonly forget: () => void
}

/**
 * Works on each member of the union separately, so every command keeps its own fields.
 */
type WithoutId<Some> = Some extends unknown ? Omit<Some, "id"> : never

/** A native window behind a transport, hidden at first. */
export const makeWindow = (
  transport: Transport,
  id: number,
  { size, minimumSize }: Pick<WindowOptions, "size" | "minimumSize">,
  owner: WindowOwner,
): PortableWindow => {
  const bus = events<WindowEvent>()
  const guards: Array<() => boolean> = []
  const closeListeners: Array<() => void> = []
  const resizeListeners: Array<() => void> = []
  let views: ReadonlyArray<View> = []
  // Starts at 0, 0 with the requested size. A "Size" event replaces only width and height, so x
  // and y stay as setContentBounds last left them.
  let bounds = { x: 0, y: 0, ...size }
  let [isFullScreen, isVisible, isClosed] = [false, false, false]

  const send = (command: WithoutId<Command>) => transport.send({ id, ...command } as Command)
  // Sends the full list of page numbers in order at each change, not the difference.
  const stack = (next: ReadonlyArray<View>) => {
    views = next
    send({ op: "stack", pages: views.map(({ page }) => page.id) })
  }
  const show = (op: "show" | "showInactive") => () => {
    isVisible = true
    send({ op })
  }

  const close = () => {
    // The first guard that answers false stops the closing, and those after it aren't asked.
    // Nothing has changed by then, so a later attempt starts afresh.
    if (isClosed || guards.some((guard) => !guard())) return
    // Runs before `isClosed` is set, so the listeners still find a living window.
    for (const listener of closeListeners) listener()
    isClosed = true
    owner.forget()
    send({ op: "close" })
    owner.setFocused(window, false)
    bus.end({ _tag: "Closed" })
  }

  const window: HostWindow = {
    events: bus.stream,
    guardClose: (guard) => void guards.push(guard),
    beforeClose: (listener) => void closeListeners.push(listener),
    onResize: (listener) => void resizeListeners.push(listener),
    // A view that is already here is taken out first, so adding it again moves it. The index
    // counts without it: putting a at 1 in a, b, c gives b, a, c. With no index it goes last.
    addView: (view, index = Number.POSITIVE_INFINITY) =>
      stack(views.filter((other) => other !== view).toSpliced(index, 0, view)),
    removeView: (view) => {
      if (views.includes(view)) stack(views.filter((other) => other !== view))
    },
    views: () => [...views],
    contentSize: () => ({ width: bounds.width, height: bounds.height }),
    contentBounds: () => bounds,
    setContentBounds: (rect) => {
      bounds = rect
      send({ op: "frame", rect })
    },
    isMinimized: () => false,
    isFullScreen: () => isFullScreen,
    // The local flag changes only when the engine tells "FullScreen", so isFullScreen keeps its
    // old answer right after this call.
    setFullScreen: (value) => send({ op: "fullscreen", value }),
    setButtonsVisible: (value) => send({ op: "buttons", value }),
    setTranslucent: () => {},
    translucency: () => "Unsupported",
    keepDrawing: () => () => {},
    minimize: () => send({ op: "minimize" }),
    toggleMaximized: () => send({ op: "maximize" }),
    setProgress: () => {},
    show: show("show"),
    showInactive: show("showInactive"),
    bringBack: async () => {
      if (!isVisible) show("showInactive")()
    },
    focus: () => send({ op: "focusWindow" }),
    activate: show("show"),
    close,
    isDestroyed: () => isClosed,
    isVisible: () => isVisible && !isClosed,
  }

  /** An action of the window's menu goes the way of the interface's own. */
  const runAction = (action: string) => {
    // The first interface view in the stack speaks for the action. If the window has none, the
    // action is dropped.
    const page = views.find(owner.isInterface)?.page
    const payload = { _tag: "RunAction", id: action }
    if (page) owner.deliver(Channel.command, { page, fromMainFrame: true, fromUiDocument: true, payload })
  }

  const receive = (event: Event) => {
    switch (event._tag) {
      case "Close":
        return close()
      case "Key":
        owner.setFocused(window, event.active)
        return bus.emit({ _tag: event.active ? "Focused" : "Blurred" })
      case "FullScreen":
        isFullScreen = event.value
        return bus.emit({ _tag: isFullScreen ? "EnteredFullScreen" : "LeftFullScreen" })
      case "Size":
        bounds = { ...bounds, width: event.width, height: event.height }
        // Called after the bounds are updated, so a listener that asks for contentSize gets the
        // new one. setContentBounds doesn't call them itself.
        for (const listener of resizeListeners) listener()
        return
      case "Shortcut":
        return runAction(event.key)
    }
  }

  // Sent before the window is handed out, so it precedes any command a caller can give.
  send({ op: "window", ...size, minWidth: minimumSize.width, minHeight: minimumSize.height })
  return { window, receive }
}
