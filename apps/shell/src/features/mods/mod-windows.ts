import { forEachEvent, type HostWindow, type Page, type UiHost, type WindowHost } from "@ferrune/engine"
import { type ModUiCommand, modCommand } from "@ferrune/protocol"
import { Effect } from "effect"
import type { OwnDocument } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import type { ModHost } from "./mod-host.ts"

const WIDTH = 380
const LEAST_HEIGHT = 168
const MINIMUM_SIZE = { width: 300, height: 144 }
/** The title bar, and air below the mod. */
const ROOM_AROUND = 60
const BUTTONS = { x: 14, y: 13 }

export interface ModWindowsOptions {
  readonly windows: Pick<WindowHost["Service"], "createWindow">
  readonly uiHost: Pick<UiHost["Service"], "createUiView" | "loadUi">
  readonly runFork: (task: Effect.Effect<unknown>) => unknown
  /** Brings a window before the user, as far as this run may. */
  readonly present: (window: HostWindow) => void
}

interface ModWindow {
  readonly window: HostWindow
  readonly page: Page
  readonly owner: ProfileRecord
  readonly id: string
  readonly command: string
}

/** Small windows that each show one command of a mod. */
export const makeModWindows = (
  { windows, uiHost, runFork, present }: ModWindowsOptions,
  hostOf: (profile: ProfileRecord) => ModHost | undefined,
) => {
  const open = new Set<ModWindow>()

  const make = (owner: ProfileRecord, id: string, { id: command, height }: ModUiCommand): ModWindow => {
    const window = windows.createWindow({
      size: { width: WIDTH, height: Math.max(LEAST_HEIGHT, height + ROOM_AROUND) },
      minimumSize: MINIMUM_SIZE,
      center: true,
      fullScreenable: false,
      buttons: BUTTONS,
    })
    const view = uiHost.createUiView()
    const place = () => view.setBounds({ x: 0, y: 0, ...window.contentSize() })
    const made = { window, page: view.page, owner, id, command }
    const close = Effect.sync(() => {
      open.delete(made)
      view.page.close()
    })
    const hear = forEachEvent(window.events, ({ _tag }) => (_tag === "Closed" ? close : Effect.void), "A mod's window")
    open.add(made)
    window.addView(view)
    place()
    window.onResize(place)
    runFork(hear)
    uiHost.loadUi(view, { view: "mod", id, command })
    return made
  }

  return {
    /** Shows a command in its window, which may be there already. */
    popOut: (owner: ProfileRecord, id: string, command: ModUiCommand) => {
      const known = [...open].find((one) => one.owner === owner && one.id === id && one.command === command.id)
      present((known ?? make(owner, id, command)).window)
    },

    /** Closes the windows whose command, or whose profile, is gone. */
    settle: () => {
      for (const { window, owner, id, command } of open) {
        if (modCommand(hostOf(owner)?.find(id), command) === undefined) window.close()
      }
    },

    documents: (): ReadonlyArray<OwnDocument> =>
      [...open].map(({ window, page, owner, id }) => ({
        window,
        page,
        owner,
        accepts: (command) => command._tag === "SetModState" && command.id === id,
      })),
  }
}
