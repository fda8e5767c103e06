import type { QuarnPilotId } from "@ferrune/protocol"

/** What a page says to the window that frames it. */
export type PageSignal = "quarn-ready" | "quarn-close"

export type Message =
  | { readonly _tag: "ChosePage"; readonly id: QuarnPilotId }
  | { readonly _tag: "ClickedTab"; readonly id: QuarnPilotId }
  | { readonly _tag: "ClickedReload" }
  | { readonly _tag: "ClickedWidth" }
  | { readonly _tag: "HeardPage"; readonly signal: PageSignal }
  | { readonly _tag: "WaitedInVain" }
  | { readonly _tag: "AskedToClose" }
