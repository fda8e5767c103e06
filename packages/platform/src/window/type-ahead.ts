import { setTimeout as wait } from "node:timers/promises"
import { opensField } from "../host/document/take-keys.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { KeyPress, Shortcuts } from "./shortcuts.ts"

/** By then the application has told its documents what a shortcut changed. */
const TOLD_MS = 30

/**
 * Runs a shortcut. After one that opens a field, what is typed waits in the window until `opened` lets it go; that is
 * called when the field is drawn and has the keyboard.
 */
export const runBeforeTyping = (
  shortcuts: Shortcuts,
  press: KeyPress,
  host: HostDocument | undefined,
  opened: (host: HostDocument) => void,
): boolean => {
  if (host === undefined || !opensField(press)) return shortcuts.run(press)
  host.tell("typing.hold")
  // The window answers only after it did all that it was told before.
  wait(TOLD_MS)
    .then(() => host.call("typing.hold"))
    .then(() => opened(host))
    .catch((cause: unknown) => {
      if (!host.isClosed) console.error("What was typed ahead is lost", cause)
    })
  return shortcuts.run(press)
}
