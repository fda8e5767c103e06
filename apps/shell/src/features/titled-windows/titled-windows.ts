import { type Bounds, forEachEvent, type HostWindow, type Page, type Size, type View } from "@ferrune/engine"
import { TITLE_BAR_HEIGHT } from "@ferrune/protocol"
import { Effect, Exit, Scope } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import { loads } from "./first-load.ts"

const PATIENCE = "30 seconds"

export interface TitledWindow {
  readonly title: string
  readonly size: Size
  readonly minimumSize: Size
  /** Makes the pages, which end with the window. */
  readonly pages: (window: HostWindow) => Effect.Effect<ReadonlyArray<View>, never, Scope.Scope>
  /** What all of them load. */
  readonly url: string
  /** Lays them out in the room below the title. */
  readonly arrange: (pages: ReadonlyArray<View>, room: Bounds) => void
}

interface MadeWindow {
  readonly window: HostWindow
  readonly bar: View
  /** Ends with the window. */
  readonly own: Scope.Closeable
}

/** Windows of the browser's own that have nothing but a title above their pages. */
export const makeTitledWindows = (
  browser: Pick<Cores, "profiles" | "runFork" | "scope" | "uiHost" | "window" | "windows">,
) => {
  const { uiHost } = browser
  const open = new Set<{ readonly window: HostWindow; readonly page: Page }>()

  const make = Effect.fnUntraced(function* ({ title, size, minimumSize }: TitledWindow) {
    const own = yield* Scope.fork(browser.scope)
    const window = browser.windows.createWindow({ title, size, minimumSize, center: true })
    const bar = uiHost.createUiView()
    const made = { window, page: bar.page }
    open.add(made)
    const end = Effect.suspend(() => {
      open.delete(made)
      bar.page.close()
      return Scope.close(own, Exit.void)
    })
    browser.runFork(
      forEachEvent(window.events, ({ _tag }) => (_tag === "Closed" ? end : Effect.void), "A titled window"),
    )
    window.addView(bar)
    uiHost.loadUi(bar, { view: "titled", title })
    return { window, bar, own }
  })

  const fill = Effect.fnUntraced(function* ({ window, bar, own }: MadeWindow, wanted: TitledWindow) {
    const pages = yield* Scope.provide(wanted.pages(window), own)
    for (const page of pages) window.addView(page)
    const place = () => {
      const { width, height } = window.contentSize()
      bar.setBounds({ x: 0, y: 0, width, height })
      wanted.arrange(pages, { x: 0, y: TITLE_BAR_HEIGHT, width, height: height - TITLE_BAR_HEIGHT })
    }
    place()
    window.onResize(place)

    const loaded = yield* Effect.forEach(pages, (page) => loads(page, wanted.url), { concurrency: "unbounded" }).pipe(
      Effect.timeoutOrElse({ duration: PATIENCE, orElse: () => Effect.succeed([false]) }),
    )
    if (window.isDestroyed() || !loaded.every(Boolean)) {
      return yield* Effect.fail(new Error(`${wanted.url} can't be shown`))
    }
    presentWindow(window, browser.window.mode)
    pages[0]?.page.focus()
    return window
  })

  return {
    /** Shows the window once all its pages have loaded; fails when one doesn't. */
    show: Effect.fnUntraced(function* (wanted: TitledWindow) {
      const made = yield* make(wanted)
      return yield* Effect.onError(fill(made, wanted), () => Effect.sync(() => made.window.close()))
    }),

    documents: () => [...open].map((it) => ({ ...it, owner: browser.profiles.publicProfile(), accepts: () => false })),
  } satisfies Feature & Record<string, unknown>
}

export type TitledWindows = ReturnType<typeof makeTitledWindows>
