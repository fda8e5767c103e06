/*
 * Defines the messages that the site controls send and the state they keep for themselves. The
 * boost messages are one branch of the larger union, so the boost views can ask for a sender of
 * those alone and still be handed the one for all messages.
 */
import type { BoostColors, BoostFont, BoostId, BoostTint, SiteCapture, SitePermission } from "@ferrune/protocol"

/** What a quick action shows of its work, for a moment. */
export type SiteFeedback =
  { readonly _tag: "CopiedLink" } | { readonly _tag: "TookScreenshot"; readonly capture: SiteCapture }

/** A boost's code while it is edited, with what it was before. */
export type BoostCodeEdit = {
  /**
   * Ties the typed text to one boost, so that it isn't saved into the boost of another site.
   */
  readonly id: BoostId
  readonly css: string
  readonly js: string
  /**
   * The text before typing began, against which changes are measured. With "p {}" here and "b {}"
   * typed, the CSS has changed and the JavaScript, if left alone, has not.
   */
  readonly fromCss: string
  readonly fromJs: string
}

/**
 * Both are null at first. Opening the controls clears the feedback but keeps the code.
 */
export type Own = { readonly feedback: SiteFeedback | null; readonly code: BoostCodeEdit | null }

/**
 * Where the pointer was at the click, in client coordinates.
 */
type Point = { readonly x: number; readonly y: number }

/**
 * None of these carries a boost's id, and the switch doesn't say which way it turns: whoever
 * handles them must take both from the current boost.
 */
export type BoostMessage =
  | { readonly _tag: "ClickedCreateBoost" }
  | { readonly _tag: "ClickedBoostSwitch" }
  | { readonly _tag: "ClickedBoostFont"; readonly font: BoostFont }
  | { readonly _tag: "ClickedBoostColors"; readonly colors: BoostColors }
  | { readonly _tag: "ClickedBoostTint"; readonly tint: BoostTint }
  | { readonly _tag: "ClickedZap" }
  | { readonly _tag: "ClickedRestoreZapped" }
  | { readonly _tag: "ClickedEditCode" }
  | { readonly _tag: "UpdatedBoostCss"; readonly value: string }
  | { readonly _tag: "UpdatedBoostJs"; readonly value: string }
  | { readonly _tag: "ClickedSaveCode" }
  | { readonly _tag: "ClickedCloseCode" }
  | { readonly _tag: "ClickedDeleteBoost" }

/**
 * A permission click names the permission but not the new setting, which follows from what the
 * browser holds at that moment. The wait after feedback is the one message here that no click
 * causes.
 */
export type SiteControlsMessage =
  | BoostMessage
  | ({ readonly _tag: "ClickedShare" } & Point)
  | { readonly _tag: "ClickedCopyLink" }
  | { readonly _tag: "ClickedScreenshot" }
  | { readonly _tag: "CompletedWaitAfterFeedback" }
  | { readonly _tag: "ClickedDeveloperTools" }
  | { readonly _tag: "ClickedPermission"; readonly permission: SitePermission }
  | { readonly _tag: "ClickedSound" }
  | { readonly _tag: "ClickedZoomOut" }
  | { readonly _tag: "ClickedZoomIn" }
  | { readonly _tag: "ClickedExtension" | "ClickedPinExtension"; readonly id: string }
  | { readonly _tag: "ClickedAddExtension" }
  | ({ readonly _tag: "ClickedMore" } & Point)
