import type { HostWindow, ServedDocument } from "@ferrune/engine"
import type { QuarnPilot, QuarnPilotId } from "@ferrune/protocol"
import { Effect, Semaphore, Stream } from "effect"
import type { Cores } from "../../core/cores.ts"
import { makeLeavingGuard } from "../../core/window/leaving-guard.ts"
import { presentWindow } from "../../core/window/present-window.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"

const SIZE = { width: 1060, height: 770 }
const MINIMUM_SIZE = { width: 380, height: 450 }

const WORLD = 1

/** A page tells its host of Escape, unless that closed something in it or would lose what was begun there. */
const ASKS_TO_CLOSE = `new Promise((asked) => {
  addEventListener("message", ({ data }) => data === "quarn-close" && asked(true))
})`

/** Chromium lets no sandboxed page ask. */
const OBJECTS = `!dispatchEvent(new Event("beforeunload", { cancelable: true }))`
const OBJECTS_WITHIN_MS = 2_000

/** One window for each offline page. The page has a session of its own, reaches nothing and can't leave. */
export const makePageWindows = (
  browser: Pick<Cores, "engine" | "tabs" | "window">,
  windows: TitledWindows,
  answer: ServedDocument["answer"],
) => {
  const open = new Map<QuarnPilotId, HostWindow>()
  const opening = Semaphore.makeUnsafe(1)

  const make = ({ id, title, url }: QuarnPilot) =>
    windows.show({
      title: `Ferrune · ${title}`,
      size: SIZE,
      minimumSize: MINIMUM_SIZE,
      pages: Effect.fnUntraced(function* (window) {
        const view = yield* browser.engine.createServedView(`ferrune-offline-${id}`, { url, answer })
        view.page.handle({
          openWindow: () => "Deny",
          navigate: () => "Deny",
        })
        const { page } = view
        const objects = () =>
          Effect.runPromise(Effect.orElseSucceed(page.runIsolated(WORLD, OBJECTS, OBJECTS_WITHIN_MS), () => false))
        const held = [{ objects: async () => (await objects()) === true, ask: () => browser.tabs.askToLeave(window) }]
        window.guardClose(makeLeavingGuard(() => (page.isDestroyed() ? [] : held), window.close))
        yield* view.page.events.pipe(
          Stream.filter(({ _tag }) => _tag === "FinishedLoad"),
          Stream.runHead,
          Effect.andThen(view.page.runIsolated(WORLD, ASKS_TO_CLOSE, 0)),
          Effect.andThen(Effect.sync(() => window.close())),
          Effect.ignore,
          Effect.forkScoped,
        )
        return [view]
      }),
      url,
      arrange: (pages, room) => pages.forEach((page) => page.setBounds(room)),
    })

  return {
    show: Effect.fnUntraced(function* (pilot: QuarnPilot) {
      const known = open.get(pilot.id)
      if (known?.isDestroyed() === false) presentWindow(known, browser.window.mode)
      else open.set(pilot.id, yield* make(pilot))
    }, opening.withPermit),
  }
}
