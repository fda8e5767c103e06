import type { WorkspaceRow } from "@ferrune/protocol"
import type { Person, Space } from "../directory.ts"
import type { Memory } from "../memory.ts"
import type { Place } from "../place.ts"

export type PanelName = "Desk" | "Commands" | "Agency" | "Client" | "Vat" | "Sites" | "Search" | "Ask" | "Feed" | "Pins"

export const PANEL_TITLES: Readonly<Record<PanelName, string>> = {
  Desk: "Navigateur",
  Commands: "Commandes",
  Agency: "Atelier",
  Client: "Client",
  Vat: "TVA, marge et ROI",
  Sites: "Mes espaces",
  Search: "Recherche Ferrune",
  Ask: "Assistant Ferrune",
  Feed: "Notifications",
  Pins: "Applications",
}

export type PanelArgs = {
  readonly place: Place
  readonly hasManage: boolean
  /** The workspace's own row, once known. */
  readonly known: WorkspaceRow | undefined
  readonly memory: Memory
  readonly sidebarVisible: boolean
  readonly mac: boolean
  readonly sync: "off" | "connected" | "working" | "error"
}

export type OpenPanel = {
  readonly name: PanelName
  /** What it begins with: a search, a question, or the title of a tool. */
  readonly text: string
  readonly picture?: string | undefined
  /** Counts the openings, each of which begins anew. */
  readonly opening: number
}

/** What asks for a panel. */
export type ChosenPanel = { readonly name: PanelName; readonly text?: string; readonly picture?: string }

export type Results =
  | { readonly _tag: "None" }
  | { readonly _tag: "Waiting" }
  | { readonly _tag: "Text"; readonly text: string }
  | { readonly _tag: "Refused"; readonly text: string }
  | { readonly _tag: "Rows"; readonly rows: ReadonlyArray<WorkspaceRow> }

export type ThreadEntry = { readonly mine: boolean; readonly text: string }

export type Watched = Pick<Place, "tab" | "url">

export type Model = {
  readonly panel: OpenPanel | null
  /** Opens once the sidebar is there: what is out of sight can't take the keyboard. */
  readonly awaited: ChosenPanel | null
  readonly openings: number
  readonly query: string
  readonly results: Results
  /** Counts the requests that the user waits for; only the last one's answer is shown. */
  readonly requests: number
  readonly polls: number
  readonly polling: boolean
  readonly unread: number
  readonly thread: ReadonlyArray<ThreadEntry>
  readonly person: Person | null
  readonly spaces: ReadonlyArray<Space>
  readonly signedOut: boolean
  readonly updateReady: boolean
  readonly watched: Watched | null
  /** Where the window was at the last look. */
  readonly seen: Watched
}

export const firstModel = ({ place: { tab, url } }: PanelArgs): Model => ({
  panel: null,
  awaited: null,
  openings: 0,
  query: "",
  results: { _tag: "None" },
  requests: 0,
  polls: 0,
  polling: false,
  unread: 0,
  thread: [],
  person: null,
  spaces: [],
  signedOut: false,
  updateReady: false,
  watched: null,
  seen: { tab, url },
})
