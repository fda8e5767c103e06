import {
  AgencyReply,
  type AgencyRequest,
  type BrowserState,
  History,
  QuarnPilotId,
  ShellCommand,
  type SyncRequest,
  WorkspaceReply,
  type WorkspaceRequest,
} from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { BrowserStates } from "./browser-states.ts"
import type { Vesk } from "./vesk.ts"

const encodeCommand = Schema.encodeSync(ShellCommand)
const isPilotId = Schema.is(QuarnPilotId)
const decodeHistory = Schema.decodeUnknownOption(History)
const decodeWorkspaceReply = Schema.decodeUnknownOption(WorkspaceReply)
const decodeAgencyReply = Schema.decodeUnknownOption(AgencyReply)

/** Hands on what is of the expected shape, and nothing else. */
const told =
  <Value>(decode: (payload: unknown) => Option.Option<Value>, tell: (value: Value) => void) =>
  (payload: unknown) => {
    const value = Option.getOrUndefined(decode(payload))
    if (value !== undefined) tell(value)
  }

// A document opened outside an interface view keeps its first, empty drawing.
const inert: Vesk = {
  onState: () => () => {},
  onHistory: () => () => {},
  onPilot: () => () => {},
  ready: () => {},
  send: () => {},
  sync: () => {},
  workspace: () => {},
  onWorkspace: () => () => {},
  agency: () => {},
  onAgency: () => () => {},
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
    followHistories: (tell: (history: History) => void): (() => void) => vesk.onHistory(told(decodeHistory, tell)),
    followPilots: (tell: (id: QuarnPilotId) => void): (() => void) =>
      vesk.onPilot((id) => {
        if (isPilotId(id)) tell(id)
      }),
    sendNow: (command: ShellCommand): void => vesk.send(encodeCommand(command)),
    sync: (request: SyncRequest): void => vesk.sync(request),
    askWorkspace: (request: WorkspaceRequest): void => vesk.workspace(request),
    followWorkspace: (tell: (reply: WorkspaceReply) => void): (() => void) =>
      vesk.onWorkspace(told(decodeWorkspaceReply, tell)),
    askAssistant: (request: AgencyRequest): void => vesk.agency(request),
    followAssistant: (tell: (reply: AgencyReply) => void): (() => void) => vesk.onAgency(told(decodeAgencyReply, tell)),
    observeAction: vesk.observeAction,
  }
}

/** The only road from a component to the main process. */
export const ShellBridge = makeShellBridge(globalThis.vesk)
