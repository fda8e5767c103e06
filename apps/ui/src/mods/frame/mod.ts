import type { KitStyle } from "@ferrune/interface/kit"
import type { ComponentChildren } from "preact"
import type { ModData, ShownSurface } from "../protocol.ts"

type ButtonProps = {
  readonly label: string
  readonly click: () => void
  readonly title?: string
  /** Read out instead of the label. */
  readonly name?: string
  readonly primary?: boolean
  readonly pressed?: boolean
  readonly disabled?: boolean
  readonly style?: KitStyle
}

/** What a mod's bundle has to work with, as `mod`. */
export type Mod = {
  readonly surface: ShownSurface
  /** The command that is shown, or an empty text. */
  readonly command: string
  /** What the mod's feed says. */
  readonly rows: ModData["rows"]
  readonly status: ModData["status"]
  /** What the mod saved last, in whichever of its frames; null at first. */
  readonly state: unknown
  /** Shares a JSON value among the mod's frames, and tells whether that went well. */
  readonly save: (value: unknown) => Promise<boolean>
  /** Draws what the function gives, now and after each change. */
  readonly draw: (view?: () => ComponentChildren) => void
  /** Leaves the command, back to the command bar's list. */
  readonly back: () => void
  readonly h: (
    tag: string,
    properties?: object | null,
    ...children: ReadonlyArray<ComponentChildren>
  ) => ComponentChildren
  readonly box: (style: KitStyle, ...children: ReadonlyArray<ComponentChildren>) => ComponentChildren
  readonly text: (text: string, style?: KitStyle) => ComponentChildren
  readonly button: (properties: ButtonProps) => ComponentChildren
  /** A share from 0 to 1. */
  readonly progress: (label: string, share: number) => ComponentChildren
}
