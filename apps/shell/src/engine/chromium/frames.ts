/*
 * Wraps a native frame so that scripts and styles run as effects which fail with `ScriptFailed`.
 */
import { type Frame, ScriptFailed } from "@ferrune/engine"
import { type NativePage, type PageFrame, runInFrame, styleFrame } from "@ferrune/platform"
import { withoutCredentials } from "@ferrune/protocol"
import { Effect } from "effect"

/** The engine-neutral record of a frame. It may be about the document that the frame was announced with. */
export const frameOf = ({ pages }: NativePage, frame: PageFrame, document = frame.document): Frame => {
  const inFrame = <Value>(act: () => Promise<Value>) =>
    Effect.tryPromise({ try: act, catch: (cause) => new ScriptFailed({ cause }) })
  return {
    isMain: frame.parentId === undefined,
    // A removed frame has an empty address. Otherwise the loaded address is turned into the shown
    // one before its credentials are taken out.
    url: () => (frame.isRemoved ? "" : withoutCredentials(pages.toShown(frame.url))),
    isDestroyed: () => frame.isRemoved,
    run: (code, userGesture) => inFrame(() => runInFrame(frame, code, userGesture)),
    domReady: Effect.promise(() => document.parsed),
    // This follows the frame to its current document, while `domReady` stays with the document
    // given at the start.
    document: () => frame.document,
    style: (css) => inFrame(() => styleFrame(frame, css)),
  }
}
