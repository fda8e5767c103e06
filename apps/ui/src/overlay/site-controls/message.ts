import type { SiteCapture, SitePermission } from "@ferrune/protocol"

/** What a quick action shows of its work, for a moment. */
export type SiteFeedback =
  { readonly _tag: "CopiedLink" } | { readonly _tag: "TookScreenshot"; readonly capture: SiteCapture }

export type Own = { readonly feedback: SiteFeedback | null }

type Point = { readonly x: number; readonly y: number }

export type SiteControlsMessage =
  | ({ readonly _tag: "ClickedShare" } & Point)
  | { readonly _tag: "ClickedCopyLink" }
  | { readonly _tag: "ClickedScreenshot" }
  | { readonly _tag: "CompletedWaitAfterFeedback" }
  | { readonly _tag: "ClickedDeveloperTools" }
  | { readonly _tag: "ClickedPermission"; readonly permission: SitePermission }
  | { readonly _tag: "ClickedSound" }
  | { readonly _tag: "ClickedZoomOut" }
  | { readonly _tag: "ClickedZoomIn" }
  | ({ readonly _tag: "ClickedMore" } & Point)
