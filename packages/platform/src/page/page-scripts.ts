import { randomUUID } from "node:crypto"
import { collectKeys } from "../host/document/collected-keys.ts"
import { isCommandKey } from "../host/document/command-key.ts"
import { pressTime } from "../host/document/press-time.ts"
import { isProbe } from "../host/document/probe-key.ts"
import { reportActivity } from "./scripts/activity.ts"
import { followCapture } from "./scripts/captured-pointer.ts"
import { carryFiles } from "./scripts/carried-file.ts"
import { describeMenus } from "./scripts/context-menu.ts"
import { installDriver } from "./scripts/driver.ts"
import { holdKeys } from "./scripts/keys.ts"
import { holdDepartures, repeatOf } from "./scripts/leaving.ts"
import { lendKeyboard } from "./scripts/lent-keyboard.ts"
import { observeDocument } from "./scripts/observer.ts"
import { witnessOpenings } from "./scripts/openings.ts"
import { keepPageState, mayKeep } from "./scripts/page-state.ts"
import { leaveOutForeignFrames } from "./scripts/printing.ts"
import { refuseClicks } from "./scripts/refused-clicks.ts"
import { handKeyboardOn } from "./scripts/returning-keyboard.ts"
import { reportRoot } from "./scripts/root.ts"
import { keepTyping } from "./scripts/typing.ts"
import { findWords } from "./scripts/words.ts"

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
  source: `(${installDriver})("${SUCCESSION}");${sourceOf(...WATCHERS)}(${holdDepartures})(${repeatOf});(${keepPageState})(${mayKeep});(${holdKeys})(${isCommandKey}, ${pressTime}, ${isProbe}, ${collectKeys}, ${lendKeyboard}, ${keepTyping}, ${handKeyboardOn});`,
})
