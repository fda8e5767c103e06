import type { AgencyReply, WorkspaceRow } from "@ferrune/protocol"
import type { Memory } from "../memory.ts"
import type { Place } from "../place.ts"
import type { Content, Shown } from "./tools.ts"

export type Width = "desktop" | "tablet" | "mobile"

export type Args = {
  readonly place: Place
  readonly memory: Memory
  readonly known: WorkspaceRow | undefined
  /** The title of the tool to begin with, or `Zint`. */
  readonly text: string
}

export type Model = Shown & {
  readonly working: boolean
  readonly width: Width | null
  /** The tab that the page is compared with first. */
  readonly compared: string
}

/** What a tool's content tells: a text for the status line, a question prepared for the assistant, or its end. */
export type ContentFact =
  | { readonly _tag: "Told"; readonly text: string }
  | { readonly _tag: "Working"; readonly working: boolean }
  | { readonly _tag: "Prepared"; readonly question: string; readonly picture?: string }
  | { readonly _tag: "Ended" }
  | { readonly _tag: "StartedWatch" }

export type Message =
  | ContentFact
  | { readonly _tag: "ChoseTool"; readonly title: string; readonly compared?: string }
  | { readonly _tag: "GotResult"; readonly title: string; readonly reply: AgencyReply; readonly date: string }
  | { readonly _tag: "ChoseWidth"; readonly width: Width }
  | { readonly _tag: "GotWidth"; readonly width: Width; readonly reply: AgencyReply }

export type Report =
  | { readonly _tag: "ChosePanel"; readonly name: "Ask"; readonly text: string; readonly picture?: string | undefined }
  | { readonly _tag: "StartedWatch" }

export const noContent: Content = { _tag: "None" }

/** What every content gets. */
export type ContentProps = { readonly place: Place; readonly tell: (fact: ContentFact) => void }
