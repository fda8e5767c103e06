import type { Page } from "@ferrune/engine"
import { type BrowserState, Channel, History } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { timerOn } from "../../process/timer.ts"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "./records.ts"
import { makeUiUpdates } from "./ui-updates.ts"

const PUBLISH_INTERVAL_MS = 16

const encodeHistory = Schema.encodeSync(History)

/** Tells the interface documents what changed, at most every 16 ms. */
export const makePublishing = (browser: Cores) => {
  const timer = timerOn(browser.runFork)
  const updates = makeUiUpdates((cause) =>
    browser.runFork(Effect.logError("The interface could not be told of everything", cause)),
  )
  let publishedAt = Number.NEGATIVE_INFINITY
  /** A profile's history is a new object after each change. */
  let sentHistory: History | null = null

  const sendHistory = () => {
    const { history } = browser.profiles.shown
    if (browser.overlays.shown?._tag !== "Palette" || history === sentHistory) return
    sentHistory = history
    browser.window.overlayView.page.send(Channel.history, encodeHistory(history))
  }

  /** Pages that show another profile than the main window does see that profile as the shown one. */
  const seenFrom = (state: BrowserState, profile: ProfileRecord): BrowserState => {
    const { id, themeId, extensionInstall } = profile
    if (id === state.activeProfileId) return state
    return { ...state, activeProfileId: id, themeId, extensionInstall, ...browser.features.profileState(profile) }
  }

  const documentsByProfile = (): ReadonlyMap<ProfileRecord, ReadonlyArray<Page>> => {
    const documents = new Map([[browser.profiles.shown, [browser.window.ui.page, browser.window.overlayView.page]]])
    const toolbars = [...browser.window.littleWindows.values()].map(({ owner, toolbar }) => ({
      owner,
      page: toolbar.page,
    }))
    for (const { owner, page } of [...toolbars, ...browser.features.documents()]) {
      documents.set(owner, [...(documents.get(owner) ?? []), page])
    }
    return documents
  }

  const sendState = () => {
    // Profiles already ask for a push while they start, before one of them is shown.
    if (browser.window.tearingDown() || !browser.profiles.isAnyShown()) return
    publishedAt = browser.now()
    const state = browser.window.state()
    browser.pictures.icons.settle()
    sendHistory()
    for (const [profile, pages] of documentsByProfile()) updates.send(pages, seenFrom(state, profile))
    for (const listener of browser.window.changeListeners) listener()
  }

  const push = Effect.sync(sendState).pipe(
    Effect.catchCause((cause) => Effect.logError("The interface could not be told of a change", cause)),
  )

  return {
    /** Asks for a push of the state, at most one every 16 ms. */
    publish: () => {
      const passed = browser.now() - publishedAt
      // A clock that was set back must not hold the state back.
      const wait = passed < 0 ? PUBLISH_INTERVAL_MS : Math.max(0, PUBLISH_INTERVAL_MS - passed)
      timer.startIfIdle(wait, push)
    },
    sendState,
    /** The document has lost its state, and gets the whole of it with the next push. */
    resetDocument: (page: Page) => {
      updates.reset(page)
      if (page === browser.window.overlayView.page) sentHistory = null
      browser.window.publish()
    },
  }
}
