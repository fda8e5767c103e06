import type { Engine, HostWindow, ServedDocument } from "@ferrune/engine"
import type { QuarnPilot, QuarnPilotId } from "@ferrune/protocol"
import { Effect, Semaphore, Stream } from "effect"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"

const SIZE = { width: 1060, height: 770 }
const MINIMUM_SIZE = { width: 380, height: 450 }

const WORLD = 1

/** A page tells its host of Escape, unless that closed something in it or would lose what was begun there. */
const ASKS_TO_CLOSE = `new Promise((asked) => {
  addEventListener("message", ({ data }) => data === "quarn-close" && asked(true))
})`

export interface PageWindowsOptions {
  readonly engine: Pick<Engine["Service"], "createServedView">
  readonly windows: Pick<TitledWindows, "show">
  /** Brings a window before the user, as far as this run may. */
  readonly present: (window: HostWindow) => void
}

/** One window for each offline page. The page has a session of its own, reaches nothing and can't leave. */
export const makePageWindows = ({ engine, windows, present }: PageWindowsOptions, answer: ServedDocument["answer"]) => {
  const open = new Map<QuarnPilotId, HostWindow>()
  const opening = Semaphore.makeUnsafe(1)

  const make = ({ id, title, url }: QuarnPilot) =>
    windows.show({
      title: `Ferrune · ${title}`,
      size: SIZE,
      minimumSize: MINIMUM_SIZE,
      pages: Effect.fnUntraced(function* (window) {
        const view = yield* engine.createServedView(`ferrune-offline-${id}`, { url, answer })
        view.page.handle({
          openWindow: () => "Deny",
          navigate: () => "Deny",
        })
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
      if (known?.isDestroyed() === false) present(known)
      else open.set(pilot.id, yield* make(pilot))
    }, opening.withPermit),
  }
}
