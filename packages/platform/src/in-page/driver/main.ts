/*
 * Starts the driver in a document through one run of calls. installDriver goes first: later calls,
 * such as observeDocument and keepPageState, take their functions from the global `ferrune` the
 * moment they run.
 */
import { holdKeys } from "../keyboard/keys.ts"
import { reportActivity } from "./activity.ts"
import { overlookBriefAbsence } from "./brief-absence.ts"
import { followCapture } from "./captured-pointer.ts"
import { carryFiles } from "./carried-file.ts"
import { describeMenus } from "./context-menu.ts"
import { installDriver } from "./driver.ts"
import { outlastRemoval } from "./lasting.ts"
import { holdDepartures } from "./leaving.ts"
import { observeDocument } from "./observer.ts"
import { witnessOpenings } from "./openings.ts"
import { keepPageState } from "./page-state.ts"
import { leaveOutForeignFrames } from "./printing.ts"
import { refuseClicks } from "./refused-clicks.ts"
import { reportRoot } from "./root.ts"
import { reportTitleAndIcons } from "./title-and-icons.ts"
import { findWords } from "./words.ts"

/** All that runs in every document of every frame, in a world of our own that the page can't see. */
installDriver()
overlookBriefAbsence()
// Also reports a focus or a finished load that came before this call, whose events it would miss.
observeDocument()
reportTitleAndIcons()
reportRoot()
describeMenus()
findWords()
carryFiles()
followCapture()
reportActivity()
witnessOpenings()
leaveOutForeignFrames()
refuseClicks()
holdDepartures()
// Returns at once in a frame that isn't the top window.
keepPageState()
holdKeys()
outlastRemoval()
