/*
 * Puts together a layer of four services: Engine, UiHost, WindowHost and Desktop.
 * `makePortablePlatform` yields the first two and the numbering of windows, and a window takes its
 * number there before it is made. The windows report their focus into one shared variable, from
 * which the window host answers.
 */
import { Desktop, Engine, type HostWindow, UiHost, WindowHost, type WindowOptions } from "@ferrune/engine"
import { Context, Effect, Layer } from "effect"
import { makePortablePlatform, type PortableOptions } from "../../apps/shell/src/engine/portable/platform.ts"
import type { Event } from "../../apps/shell/src/engine/portable/transport.ts"
import { portableDesktop } from "./desktop.ts"
import { makeWindow } from "./window.ts"

/** Lets a browser run on a transport alone. */
export const portablePlatform = (options: PortableOptions) => {
  const make = Effect.gen(function* () {
    const { engine, uiHost, numbered } = yield* makePortablePlatform(options)
    let focused: HostWindow | undefined

    const createWindow = (wanted: WindowOptions): HostWindow => {
      // `receive` exists only once the next line has run, so the arrow looks it up for each event;
      // no event may come before that.
      const { id, forget } = numbered.add((event: Event) => receive(event))
      const { window, receive } = makeWindow(options.transport, id, wanted, {
        deliver: numbered.deliver,
        isInterface: numbered.isInterface,
        forget,
        setFocused: (window, isFocused) => {
          // A late loss of focus from one window must not clear another that has gained it
          // meanwhile.
          if (isFocused) focused = window
          else if (focused === window) focused = undefined
        },
      })
      return window
    }
    const windowHost = { createWindow, focusedWindow: () => focused, hasFocus: () => focused !== undefined }
    return Context.make(Engine, engine).pipe(
      Context.add(UiHost, uiHost),
      Context.add(WindowHost, windowHost),
      Context.add(Desktop, portableDesktop(options.transport, options.root)),
    )
  })
  return Layer.effectContext(make)
}
