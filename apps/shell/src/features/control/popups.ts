import { type ControlError, type ExtensionPopup, fail } from "@ferrune/control"
import { type ActionPopup, forEachEvent, type Page, type Session } from "@ferrune/engine"
import { TabId } from "@ferrune/protocol"
import { Cause, Effect, Exit } from "effect"
import type { BrowserInterface } from "./browser-interface.ts"

const OPEN_TIMEOUT_MS = 5_000
const OPEN_CHECK_MS = 50

interface PopupEntry {
  readonly popup: ActionPopup
  readonly session: Session
  held: boolean
}

type PopupBrowser = Pick<BrowserInterface, "onPopup" | "agentState" | "session" | "clickExtensionButton">

export type PopupDriver = ReturnType<typeof makePopups>

/** The popups of extensions, which agents drive like tabs. */
export const makePopups = (browser: PopupBrowser) => {
  const entries = new Map<TabId, PopupEntry>()

  const liveEntry = (id: TabId): PopupEntry | undefined => {
    const entry = entries.get(id)
    return entry?.popup.isOpen() ? entry : undefined
  }

  const close = (id: TabId): void => {
    const entry = liveEntry(id)
    entries.delete(id)
    entry?.popup.close()
  }

  const track = (session: Session, popup: ActionPopup) => {
    const id = TabId.make(`p${popup.page.id}`)
    entries.set(id, { popup, session, held: false })
    return Effect.ensuring(
      forEachEvent(popup.page.events, () => Effect.void, "An extension popup's event"),
      Effect.sync(() => close(id)),
    )
  }
  const dispose = browser.onPopup((session, popup, lifetime) => {
    Effect.runFork(Effect.forkIn(track(session, popup), lifetime, { startImmediately: true }))
  })

  const describe = ([tab, { popup, session }]: readonly [TabId, PopupEntry]): ExtensionPopup => {
    const { extension, page } = popup
    const name = session.extensions.list().find(({ id }) => id === extension)?.name ?? extension
    return { tab, extension, name, url: page.url(), title: page.title() }
  }

  const hold = (id: TabId): void => {
    const entry = liveEntry(id)
    if (entry === undefined || entry.held) return
    entry.held = true
    entry.popup.hold()
  }

  const live = () => [...entries].filter(([, { popup }]) => popup.isOpen())
  const findOpen = (extension: string, session: Session) =>
    live().find(([, entry]) => entry.popup.extension === extension && entry.session === session)

  const awaitPopup = Effect.fnUntraced(function* (extension: string, session: Session) {
    for (let waited = 0; waited < OPEN_TIMEOUT_MS; waited += OPEN_CHECK_MS) {
      const found = findOpen(extension, session)
      if (found !== undefined && !found[1].popup.page.isLoading()) return found
      yield* Effect.sleep(OPEN_CHECK_MS)
    }
    return findOpen(extension, session)
  })

  const click = Effect.fnUntraced(function* (extension: string): Effect.fn.Return<void, ControlError> {
    const clicked = yield* Effect.exit(browser.clickExtensionButton(extension))
    if (Exit.isFailure(clicked)) {
      const failure = Cause.squash(clicked.cause) as { readonly cause?: unknown }
      const cause = failure.cause instanceof Error ? failure.cause.message : String(failure.cause ?? failure)
      return yield* fail("PageError", `Could not click ${extension}'s button: ${cause}`)
    }
  })

  const open = Effect.fnUntraced(function* (extension: string): Effect.fn.Return<ExtensionPopup, ControlError> {
    const { extensions, activeTabId } = browser.agentState()
    if (!extensions.some(({ id }) => id === extension)) return yield* fail("NotAvailable", `No extension ${extension}`)
    if (activeTabId === null) return yield* fail("NoSuchTab", "No tab is open")
    const session = browser.session()
    if (findOpen(extension, session) === undefined) yield* click(extension)
    const found = yield* awaitPopup(extension, session)
    if (found !== undefined) {
      hold(found[0])
      return describe(found)
    }
    return yield* fail(
      "NotAvailable",
      `No popup opened for ${extension}: an extension without one hears its button clicked instead`,
    )
  })

  return {
    dispose,
    extensionOf: (id: TabId): string | undefined => entries.get(id)?.popup.extension,
    pageOf: (id: TabId): Page | undefined => liveEntry(id)?.popup.page,
    list: (): ReadonlyArray<ExtensionPopup> => live().map(describe),
    open,
    close,
    hold,
  }
}
