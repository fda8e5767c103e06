import { type Emit, subscription } from "@ferrune/interface/runtime"
import type { BrowserState, History, QuarnPilotId } from "@ferrune/protocol"
import { ShellBridge } from "./shell-bridge.ts"

const BrowserStates = subscription("shell/BrowserStates", (_: {}, emit: Emit<BrowserState>) =>
  ShellBridge.followStates(emit),
)
/** The browser's state: the latest at once, then every change. */
export const browserStates = <Message>(message: (state: BrowserState) => Message) => BrowserStates({}, message)

const Histories = subscription("shell/Histories", (_: {}, emit: Emit<History>) => ShellBridge.followHistories(emit))
/** The visit history of the shown profile; only the overlay document gets it, while the command bar is open. */
export const histories = <Message>(message: (history: History) => Message) => Histories({}, message)

const PilotNotices = subscription("shell/PilotNotices", (_: {}, emit: Emit<QuarnPilotId>) =>
  ShellBridge.followPilots(emit),
)
/** The offline pages that the system or the command line asks for. */
export const pilotNotices = <Message>(message: (id: QuarnPilotId) => Message) => PilotNotices({}, message)
