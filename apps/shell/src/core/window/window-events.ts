import { forEachEvent, type WindowEvent } from "@ferrune/engine"
import { Effect, Stream } from "effect"
import { exitPageFullScreen } from "../../features/media/frames.ts"
import { noteRun } from "../../process/run-log.ts"
import type { BrowserContext } from "../context.ts"
import type { CommandOperations } from "../operations.ts"
import { live } from "../tabs/browser-model.ts"
import { presentWindow } from "./present-window.ts"
import { hasRoomForSystemButtons } from "./window-buttons.ts"

const LOAD_DEADLINE = "10 seconds"
const INTRO_START_DEADLINE_MS = 2000

export const makeWindowShowing = (browser: BrowserContext): Pick<CommandOperations, "showWindow"> => {
  const showWindow = () => {
    if (browser.windowShown) return
    browser.windowShown = true
    presentWindow(browser.window, browser.windowMode)
  }
  return {
    showWindow,
  }
}

/** Shows the window once there is something to see in it, or when that takes too long. */
export const showWhenLoaded = (browser: BrowserContext): Effect.Effect<void> =>
  browser.ui.page.events.pipe(
    Stream.filter(({ _tag }) => _tag === "FinishedLoad"),
    Stream.runHead,
    Effect.timeoutOption(LOAD_DEADLINE),
    Effect.andThen(
      Effect.suspend(() => Effect.sleep(browser.overlays.shown?._tag === "Intro" ? INTRO_START_DEADLINE_MS : 0)),
    ),
    Effect.andThen(Effect.sync(browser.showWindow)),
  )

const leaveFullScreen = (browser: BrowserContext) => {
  browser.publish()
  browser.fullScreenForPage = false
  const id = browser.fullScreenTab
  if (id === null) return
  const tab = browser.tabs.get(id)
  const page = tab && live(tab)
  if (page) browser.runFork(exitPageFullScreen(page))
  browser.leavePageFullScreen(id)
}

const readDefaultBrowser = (browser: BrowserContext) =>
  Effect.map(browser.desktop.isDefaultBrowser, (isDefault) => {
    if (isDefault === browser.defaultBrowser) return
    browser.defaultBrowser = isDefault
    browser.publish()
  })

const checkDefaultBrowser = (browser: BrowserContext) => browser.runFork(readDefaultBrowser(browser))

export const becomeDefaultBrowser = (browser: BrowserContext) =>
  browser.runFork(Effect.andThen(browser.desktop.makeDefaultBrowser, readDefaultBrowser(browser)))

const handlers = (browser: BrowserContext): Partial<Record<WindowEvent["_tag"], () => void>> => ({
  EnteredFullScreen: browser.publish,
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
export const followWindow = (browser: BrowserContext): void => {
  const { window, desktop } = browser
  const handle = handlers(browser)
  checkDefaultBrowser(browser)
  window.setButtonsVisible(hasRoomForSystemButtons(browser.prefs, browser.drawnButtons))
  window.beforeClose(() => {
    browser.saveEverything()
    browser.windowClosing = true
    browser.stopAnimation()
  })
  window.onResize(browser.layout)
  browser.runFork(forEachEvent(window.events, ({ _tag }) => Effect.sync(() => handle[_tag]?.()), "The window's event"))
  if (process.platform !== "darwin") return
  browser.runFork(
    forEachEvent(desktop.resigned, () => Effect.sync(browser.media.floatShown), "Leaving the application"),
  )
}

/** The interface and the default application icon follow the system's light and dark appearance. */
export const followAppearance = (browser: BrowserContext): void => {
  const change = Effect.sync(() => {
    if (browser.prefs.appIcon === "Default") browser.showAppIcon()
    browser.publish()
  })
  browser.showAppIcon()
  browser.runFork(forEachEvent(browser.desktop.appearanceChanges, () => change, "A change of appearance"))
}
