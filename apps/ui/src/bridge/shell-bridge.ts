import { type BrowserState, History, QuarnPilotId, ShellCommand, type SyncRequest } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { BrowserStates } from "./browser-states.ts"
import type { Vesk } from "./vesk.ts"

const encodeCommand = Schema.encodeSync(ShellCommand)
const isPilotId = Schema.is(QuarnPilotId)
const decodeHistory = Schema.decodeUnknownOption(History)

// A document opened outside an interface view keeps its first, empty drawing.
const inert: Vesk = {
  onState: () => () => {},
  onHistory: () => () => {},
  onPilot: () => () => {},
  ready: () => {},
  send: () => {},
  sync: () => {},
  observeAction: () => () => {},
}

export const makeShellBridge = (vesk: Vesk = inert) => {
  const states = new BrowserStates(vesk)
  return {
    /** Tells the latest state at once, then every new one; answers what ends it. */
    followStates: (tell: (state: BrowserState) => void): (() => void) => states.follow(tell),
    /** Settles when there is a state to draw, or will be none. From then on the document always follows the stream. */
    firstState: (): Promise<unknown> =>
      vesk === inert ? Promise.resolve() : new Promise((resolve) => states.follow(resolve)),
    followHistories: (tell: (history: History) => void): (() => void) =>
      vesk.onHistory((payload) => {
        const history = Option.getOrUndefined(decodeHistory(payload))
        if (history !== undefined) tell(history)
      }),
    followPilots: (tell: (id: QuarnPilotId) => void): (() => void) =>
      vesk.onPilot((id) => {
        if (isPilotId(id)) tell(id)
      }),
    sendNow: (command: ShellCommand): void => vesk.send(encodeCommand(command)),
    sync: (request: SyncRequest): void => vesk.sync(request),
    observeAction: vesk.observeAction,
  }
}

/** The only road from a component to the main process. */
export const ShellBridge = makeShellBridge(globalThis.vesk)
