import type { Bounds, Cookie } from "@ferrune/engine"
import type { ProfileId } from "@ferrune/protocol"

/** What a page's view is told. */
type ViewCommand =
  | { readonly op: "bounds"; readonly rect: Bounds }
  | { readonly op: "visible"; readonly value: boolean }
  | { readonly op: "radius"; readonly value: number }
  /** As "#rrggbbaa". */
  | { readonly op: "background"; readonly value: string }

export type PageCommand =
  | ViewCommand
  /** Without an offset this makes a new entry; else it revisits the one that far from the current. */
  | { readonly op: "navigate"; readonly url: string; readonly offset?: number | undefined }
  | { readonly op: "reload" | "focus" | "print" }
  /** Loads an interface document into an interface page. */
  | { readonly op: "ui"; readonly url: string }
  | { readonly op: "mute"; readonly value: boolean }
  | { readonly op: "zoom"; readonly value: number }
  | { readonly op: "message"; readonly channel: string; readonly payload: unknown }
  | { readonly op: "find"; readonly text: string; readonly backwards: boolean; readonly request: number }

type WindowCommand =
  | ({ readonly op: "window"; readonly minWidth: number; readonly minHeight: number } & Pick<
      Bounds,
      "width" | "height"
    >)
  /** Page numbers from the bottom to the top. */
  | { readonly op: "stack"; readonly pages: ReadonlyArray<number> }
  | { readonly op: "frame"; readonly rect: Bounds }
  | { readonly op: "fullscreen" | "buttons"; readonly value: boolean }
  | { readonly op: "show" | "showInactive" | "focusWindow" | "minimize" | "maximize" | "close" }

/** Commands without an answer. The number is the page's or the window's; 0 stands for neither. */
export type Command = { readonly id: number } & (
  | PageCommand
  | WindowCommand
  /** Interface pages have no profile. Without a store the page's data lives in memory. */
  | {
      readonly op: "create"
      readonly profile: ProfileId | null
      readonly store: string | null
      readonly keyScript?: string | undefined
    }
  | { readonly op: "dispose" }
  | { readonly op: "retire"; readonly profile: ProfileId }
  /** Empty texts mean that there is no such resource; the data is in base64. */
  | { readonly op: "resource"; readonly data: string; readonly mime: string }
  | { readonly op: "clipboard"; readonly value: string }
  | { readonly op: "securityKey"; readonly serial: number; readonly value: string }
)

interface Store {
  readonly profile: ProfileId
  readonly store: string | null
}

/** Commands that are answered with a `Result`. */
export type Request = { readonly id: number } & (
  | { readonly op: "script"; readonly code: string; readonly world?: number | undefined }
  | { readonly op: "capture"; readonly maxWidth?: number | undefined }
  | ({ readonly op: "clear"; readonly origin?: string | undefined; readonly cache: boolean } & Store)
  | ({ readonly op: "setCookies"; readonly cookies: ReadonlyArray<Cookie> } & Store)
  | ({ readonly op: "cookies" } & Store)
)
