import { forEachEvent, type WindowEvent } from "@ferrune/engine"
import { Effect, Stream } from "effect"
import { noteRun } from "../../process/run-log.ts"
import type { Cores } from "../cores.ts"
import { presentWindow } from "./present-window.ts"
import { hasRoomForSystemButtons } from "./window-buttons.ts"

const LOAD_DEADLINE = "10 seconds"
const INTRO_START_DEADLINE_MS = 2000

export const makeWindowShowing = (browser: Cores) => {
  const show = () => {
    if (browser.window.isShown) return
    browser.window.isShown = true
    presentWindow(browser.window.host, browser.window.mode)
  }
  return {
    show,
  }
}

/** Shows the window once there is something to see in it, or when that takes too long. */
export const showWhenLoaded = (browser: Cores): Effect.Effect<void> =>
  browser.window.ui.page.events.pipe(
    Stream.filter(({ _tag }) => _tag === "FinishedLoad"),
    Stream.runHead,
    Effect.timeoutOption(LOAD_DEADLINE),
    Effect.andThen(
      Effect.suspend(() => Effect.sleep(browser.overlays.shown?._tag === "Intro" ? INTRO_START_DEADLINE_MS : 0)),
    ),
    Effect.andThen(Effect.sync(browser.window.show)),
  )

const leaveFullScreen = (browser: Cores) => {
  browser.window.publish()
  const id = browser.tabs.fullScreenTab
  if (id === null) return
  const page = browser.tabs.pageOf(id)
  if (page) browser.media.leaveFullScreen(page)
  browser.tabs.leavePageFullScreen(id)
}

const readDefaultBrowser = (browser: Cores) =>
  Effect.map(browser.desktop.isDefaultBrowser, (isDefault) => {
    if (isDefault === browser.window.isDefaultBrowser) return
    browser.window.isDefaultBrowser = isDefault
    browser.window.publish()
  })

const checkDefaultBrowser = (browser: Cores) => browser.runFork(readDefaultBrowser(browser))

export const becomeDefaultBrowser = (browser: Cores) =>
  browser.runFork(Effect.andThen(browser.desktop.makeDefaultBrowser, readDefaultBrowser(browser)))

const handlers = (browser: Cores): Partial<Record<WindowEvent["_tag"], () => void>> => ({
  EnteredFullScreen: browser.window.publish,
  LeftFullScreen: () => leaveFullScreen(browser),
  Closed: () => {
    // Told to end by a signal, Chromium closes its windows just as the user does.
    noteRun("quits, as the user or Chromium closed its window")
    browser.desktop.quit()
  },
  Blurred: () => {
    if (process.platform === "darwin") return
    // The focus may have gone to another window of ours, which has it only on the next turn.
    setImmediate(() => {
      if (!browser.windows.hasFocus()) browser.media.floatShown()
    })
  },
  Minimized: browser.media.floatShown,
  Hidden: browser.media.floatShown,
  Focused: () => {
    browser.media.landShown()
    checkDefaultBrowser(browser)
  },
})

/** Follows what the user and the system do with the main window. */
export const followWindow = (browser: Cores): void => {
  const { desktop } = browser
  const window = browser.window.host
  const handle = handlers(browser)
  checkDefaultBrowser(browser)
  window.setButtonsVisible(hasRoomForSystemButtons(browser.window.prefs, browser.window.drawnButtons))
  window.beforeClose(() => {
    browser.profiles.saveEverything()
    browser.window.closing = true
    browser.window.stopAnimation()
  })
  window.onResize(browser.window.layout)
  browser.runFork(forEachEvent(window.events, ({ _tag }) => Effect.sync(() => handle[_tag]?.()), "The window's event"))
  if (process.platform !== "darwin") return
  browser.runFork(
    forEachEvent(desktop.resigned, () => Effect.sync(browser.media.floatShown), "Leaving the application"),
  )
}

/** The interface and the default application icon follow the system's light and dark appearance. */
export const followAppearance = (browser: Cores): void => {
  const change = Effect.sync(() => {
    if (browser.window.prefs.appIcon === "Default") browser.window.showAppIcon()
    browser.window.publish()
  })
  browser.window.showAppIcon()
  browser.runFork(forEachEvent(browser.desktop.appearanceChanges, () => change, "A change of appearance"))
}
