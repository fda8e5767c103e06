import { type Frame, ScriptFailed } from "@ferrune/engine"
import { type NativePage, type PageFrame, runInFrame } from "@ferrune/platform"
import { Effect } from "effect"

/** The engine-neutral record of a frame. `ready` belongs to the document that the frame was announced with. */
export const frameOf = ({ pages }: NativePage, frame: PageFrame, ready?: Promise<void>): Frame => ({
  url: () => (frame.isRemoved ? "" : pages.localFiles.toShown(frame.url)),
  isDestroyed: () => frame.isRemoved,
  run: (code, userGesture) =>
    Effect.tryPromise({
      try: () => runInFrame(frame, code, userGesture),
      catch: (cause) => new ScriptFailed({ cause }),
    }),
  domReady: Effect.promise(() => ready ?? frame.ready.promise),
})
