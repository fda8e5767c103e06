/*
 * Builds a desktop service mostly out of fixed answers. Clipboard text and quitting are passed to
 * the transport, and quit listeners are kept in a list. Where a caller can do without a result it
 * gets undefined, while a new file, a clipboard image or the trash fails with `DesktopFailed`.
 */
import { join } from "node:path"
import { type Desktop, DesktopFailed, type MessageBox } from "@ferrune/engine"
import { Effect, Stream } from "effect"
import type { Transport } from "./transport.ts"

const nothing = () => {}
/**
 * A box that names no cancel button is answered with button 0.
 */
const cancelled = ({ cancelButton = 0 }: MessageBox): number => cancelButton
const unavailable = (what: string) => Effect.fail(new DesktopFailed({ cause: `${what} unavailable` }))

/** What a browser needs of the desktop when it runs on a transport alone. No question is shown: each is cancelled. */
export const portableDesktop = (transport: Transport, root: string): Desktop["Service"] => {
  const quitListeners: Array<() => void> = []
  // `beforeQuit` and `willQuit` share this list, so their listeners run in the order in which they
  // were added, not one kind after the other.
  const onQuit = (listener: () => void) => void quitListeners.push(listener)
  return {
    path: (name) => (name === "downloads" ? join(root, "Downloads") : root),
    resourcesPath: root,
    hasDisplay: true,
    isPackaged: false,
    version: "dev",
    appearance: () => "Light",
    prefersReducedMotion: () => false,
    appearanceChanges: Stream.empty,
    resigned: Stream.empty,
    popup: nothing,
    popupAppMenu: nothing,
    setAppMenu: nothing,
    setShortcuts: nothing,
    share: nothing,
    openPath: nothing,
    openOutside: nothing,
    reveal: nothing,
    downloadFinished: nothing,
    guardQuit: nothing,
    holdQuit: nothing,
    choose: () => Effect.undefined,
    pickFile: () => Effect.undefined,
    chooseNewFile: () => unavailable("File choosers"),
    thumbnail: () => Effect.undefined,
    pixels: () => Effect.undefined,
    ask: (_, box) => Effect.succeed(cancelled(box)),
    askNow: async (_, box) => cancelled(box),
    askWithCheckbox: (_, box) => Effect.succeed({ button: cancelled(box), checked: false }),
    writeText: async (value) => {
      transport.send({ op: "clipboard", id: 0, value })
      // The command has no answer, so true says only that it was sent.
      return true
    },
    writePng: () => unavailable("Clipboard images"),
    trash: () => unavailable("Trash"),
    setDockIcon: () => false,
    beforeQuit: onQuit,
    willQuit: onQuit,
    quit: () => {
      // Listeners run before the transport is told to quit, but asynchronous work that they begin
      // isn't waited for.
      for (const listener of quitListeners) listener()
      transport.quit()
    },
    isDefaultBrowser: Effect.succeed(false),
    makeDefaultBrowser: Effect.void,
    defaultBrowserRoute: "Direct",
  }
}
