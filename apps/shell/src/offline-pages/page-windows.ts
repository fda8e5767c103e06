/*
 * Keeps at most one window for each offline page. `show` looks the page up in the shared `open`
 * map, makes a window and its view if there is none, and presents it either way. When the window
 * closes, its entry leaves the map, so the next `show` makes a new one.
 */
import { forEachEvent, type HostWindow, type Page, type UiHost, type WindowHost } from "@ferrune/engine"
import type { QuarnPilot, QuarnPilotId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { ProfileRecord } from "../browser/records.ts"
import type { OwnDocument } from "../feature.ts"

const SIZE = { width: 1060, height: 770 }
const MINIMUM_SIZE = { width: 380, height: 450 }

export interface PageWindowsOptions {
  readonly windows: Pick<WindowHost["Service"], "createWindow">
  readonly uiHost: Pick<UiHost["Service"], "createUiView" | "loadUi">
  readonly runFork: (task: Effect.Effect<unknown>) => unknown
  /** Brings a window before the user, as far as this run may. */
  readonly present: (window: HostWindow) => void
  /** In whose colours the windows are drawn. */
  readonly owner: () => ProfileRecord
}

interface PageWindow {
  readonly window: HostWindow
  readonly page: Page
}

/** One window for each offline page. The page lies in a frame that has no origin and reaches nothing. */
export const makePageWindows = ({ windows, uiHost, runFork, present, owner }: PageWindowsOptions) => {
  const open = new Map<QuarnPilotId, PageWindow>()

  const make = ({ id, title }: QuarnPilot): PageWindow => {
    const window = windows.createWindow({
      title: `Ferrune · ${title}`,
      size: SIZE,
      minimumSize: MINIMUM_SIZE,
      center: true,
    })
    const view = uiHost.createUiView()
    // Fills the whole content area. It runs once by hand because `onResize` only tells of later
    // changes.
    const place = () => view.setBounds({ x: 0, y: 0, ...window.contentSize() })
    const made = { window, page: view.page }
    // The entry goes first, so `documents` no longer lists a page that is being closed.
    const close = Effect.sync(() => {
      open.delete(id)
      view.page.close()
    })
    // Entered before the view loads, so that `documents` already knows the page when its document
    // starts.
    open.set(id, made)
    window.addView(view)
    place()
    window.onResize(place)
    runFork(
      forEachEvent(window.events, ({ _tag }) => (_tag === "Closed" ? close : Effect.void), "An offline page's window"),
    )
    uiHost.loadUi(view, { view: "offline", id })
    return made
  }

  return {
    show: (pilot: QuarnPilot): void => present((open.get(pilot.id) ?? make(pilot)).window),
    // The owner is asked for anew at each call, so a list that was kept may name an earlier one.
    documents: (): ReadonlyArray<OwnDocument> =>
      [...open.values()].map((it) => ({ ...it, owner: owner(), accepts: () => false })),
  }
}
