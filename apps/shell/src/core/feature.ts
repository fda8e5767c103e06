import type { ContextMenuRequest, HostWindow, MenuItem, Page, Shortcut } from "@ferrune/engine"
import type { BrowserState, ShellCommand } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Handlers as ActionHandlers } from "./commands/actions/handlers.ts"
import type { Handlers as CommandHandlers } from "./commands/handlers.ts"
import type { ProfileRecord, TabRecord } from "./state/records.ts"

/** An interface document in a window of a feature's own. */
export interface OwnDocument {
  readonly page: Page
  readonly window: HostWindow
  /** Whose state it shows. */
  readonly owner: ProfileRecord
  /** Whether it may send the command; the buttons of its window always work. */
  readonly accepts: (command: ShellCommand) => boolean
}

/** What a feature adds to tabs, profiles and the window. Whatever else it offers stands beside this in its door. */
export interface Feature {
  /** What the interface may ask of it. */
  readonly commands?: Partial<CommandHandlers>
  /** What it does for the user's named actions. */
  readonly actions?: Partial<ActionHandlers>
  /** Its fields of the published state. */
  readonly state?: () => Partial<BrowserState>
  /** Its fields that differ from profile to profile. */
  readonly profileState?: (profile: ProfileRecord) => Partial<BrowserState>
  readonly documents?: () => ReadonlyArray<OwnDocument>
  /** Runs for each profile before its tabs are restored; what it starts ends with the profile's scope. */
  readonly startProfile?: (profile: ProfileRecord) => Effect.Effect<void>
  /** What a right click on a page offers of it. */
  readonly pageMenu?: (profile: ProfileRecord, request: ContextMenuRequest) => ReadonlyArray<MenuItem>
  /** Whether it takes a key from the page of that tab. */
  readonly pageKey?: (tab: TabRecord, key: string) => boolean
  /** Keys of its own, beside those of actions. */
  readonly shortcuts?: ReadonlyArray<Shortcut>
  /** Runs for each web page beside the core, from before its first load on. */
  readonly followPage?: (page: Page, profile: ProfileRecord) => Effect.Effect<void>
  /** Nothing lies over the window any more, nor leaves it. */
  readonly overlayLeft?: () => void
  /** Writes what waits to be saved before it returns, since the browser is about to end. */
  readonly saveNow?: () => void
}

type Named<One, Table extends "commands" | "actions"> =
  One extends Readonly<Record<Table, infer Handlers>> ? keyof Handlers : never

/** With the commands and actions that they are known to have. */
interface JoinedFeatures<One extends Feature> extends Required<Feature> {
  readonly commands: Pick<CommandHandlers, Named<One, "commands"> & keyof CommandHandlers>
  readonly actions: Pick<ActionHandlers, Named<One, "actions"> & keyof ActionHandlers>
}

/** All of them, as the core asks them. */
export const joinFeatures = <const All extends ReadonlyArray<Feature>>(features: All): JoinedFeatures<All[number]> => ({
  commands: Object.assign({}, ...features.map(({ commands }) => commands)),
  actions: Object.assign({}, ...features.map(({ actions }) => actions)),
  state: () => Object.assign({}, ...features.map(({ state }) => state?.())),
  profileState: (profile) => Object.assign({}, ...features.map(({ profileState }) => profileState?.(profile))),
  documents: () => features.flatMap(({ documents }) => documents?.() ?? []),
  startProfile: Effect.fnUntraced(function* (profile) {
    for (const { startProfile } of features) if (startProfile) yield* startProfile(profile)
  }),
  pageMenu: (profile, request) => features.flatMap(({ pageMenu }) => pageMenu?.(profile, request) ?? []),
  pageKey: (tab, key) => features.some(({ pageKey }) => pageKey?.(tab, key) === true),
  shortcuts: features.flatMap(({ shortcuts }) => shortcuts ?? []),
  followPage: (page, profile) =>
    Effect.forEach(features, ({ followPage }) => followPage?.(page, profile) ?? Effect.void, {
      concurrency: "unbounded",
      discard: true,
    }),
  overlayLeft: () => {
    for (const { overlayLeft } of features) overlayLeft?.()
  },
  saveNow: () => {
    for (const { saveNow } of features) saveNow?.()
  },
})
