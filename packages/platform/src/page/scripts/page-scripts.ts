import { randomUUID } from "node:crypto"
import { isCommandKey } from "../../keyboard/document/command-key.ts"
import { keepKeys } from "../../keyboard/document/kept-keys.ts"
import { awaitOwner } from "../../keyboard/scripts/awaited-owner.ts"
import { holdKeys } from "../../keyboard/scripts/keys.ts"
import { handKeyboardOn } from "../../keyboard/scripts/returning-keyboard.ts"
import { FIELD_LETTERS } from "../../keyboard/taken-keys.ts"
import { reportActivity } from "./document/activity.ts"
import { followCapture } from "./document/captured-pointer.ts"
import { carryFiles } from "./document/carried-file.ts"
import { describeMenus } from "./document/context-menu.ts"
import { installDriver } from "./document/driver.ts"
import { holdDepartures, repeatOf } from "./document/leaving.ts"
import { observeDocument } from "./document/observer.ts"
import { witnessOpenings } from "./document/openings.ts"
import { keepPageState, mayKeep } from "./document/page-state.ts"
import { leaveOutForeignFrames } from "./document/printing.ts"
import { refuseClicks } from "./document/refused-clicks.ts"
import { reportRoot } from "./document/root.ts"
import { findWords } from "./document/words.ts"

const SUCCESSION = randomUUID()

/**
 * Chromium may give a document a second world of the same name. The scripts in the first one would take keys that nobody
 * gets. Those of this world leave first, as whoever follows them takes over what they were asked.
 */
export const END_OTHERS = `globalThis.ferrune?.leave(); window.dispatchEvent(new Event("${SUCCESSION}"));`

/** The world of our own scripts in every frame. */
export const DRIVER_WORLD = "ferrune"

export interface PageScript {
  /** `Main` is the page's own world, where the page can see and change what a script leaves behind. */
  readonly world: "Isolated" | "Main"
  readonly source: string
}

/** The text of functions that run in one go; each uses nothing from outside itself. */
export const sourceOf = (...functions: ReadonlyArray<() => void>): string =>
  functions.map((run) => `(${run.toString()})();`).join("\n")

const WATCHERS = [
  observeDocument,
  reportRoot,
  describeMenus,
  findWords,
  carryFiles,
  followCapture,
  reportActivity,
  witnessOpenings,
  leaveOutForeignFrames,
  refuseClicks,
]

export const driverScript = (): PageScript => ({
  world: "Isolated",
  source: `(${installDriver})("${SUCCESSION}");${sourceOf(...WATCHERS)}(${holdDepartures})(${repeatOf});(${keepPageState})(${mayKeep});(${holdKeys})(${isCommandKey}, ${keepKeys}, ${awaitOwner}, ${JSON.stringify(FIELD_LETTERS)}, ${handKeyboardOn});`,
})
