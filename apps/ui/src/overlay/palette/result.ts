/*
 * The shapes that pass from searching to drawing and running: results are plain data told apart by
 * _tag, grouped into titled sections. resultRow and resultCommand both switch over the tags down
 * to never, so a new tag doesn't compile until both handle it.
 */
import type { Action, ArchivedTab, HistoryEntry, Tab } from "@ferrune/protocol"
import type { MakerLink } from "../../workspace/maker-links.ts"

/** One thing that the command bar can do, with all that its row shows. */
export type PaletteResult =
  | { readonly _tag: "Go"; readonly input: string; readonly url: string }
  | { readonly _tag: "Search"; readonly input: string }
  | { readonly _tag: "SwitchTab"; readonly tab: Tab }
  | { readonly _tag: "RestoreTab"; readonly tab: ArchivedTab }
  | { readonly _tag: "OpenHistory"; readonly entry: HistoryEntry }
  | { readonly _tag: "FerruneApp"; readonly title: string; readonly url: string; readonly icon: MakerLink["icon"] }
  | { readonly _tag: "ModProvider"; readonly id: string; readonly title: string; readonly action: "Install" | "Open" }
  | {
      readonly _tag: "ModView"
      readonly id: string
      readonly name: string
      /**
       * The command's own id, which is looked up within the mod that id names.
       */
      readonly command: string
      readonly title: string
      /**
       * Searched along with title and name, but not shown in the row.
       */
      readonly keywords: ReadonlyArray<string>
    }
  | { readonly _tag: "ModCommand"; readonly title: string; readonly url: string; readonly name: string }
  | { readonly _tag: "RunAction"; readonly action: Action; readonly title: string }

/**
 * The items' order is the order of the rows, and a row's index is counted through the sections in
 * turn.
 */
export type PaletteSection = {
  readonly title: string
  /** Never empty. */
  readonly items: ReadonlyArray<PaletteResult>
}
