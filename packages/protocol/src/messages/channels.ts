/**
 * Holds the channel names, the side panel's method names and the privacy address as constants,
 * with the types derived from the lists. Use the constants: a key doesn't give its string, as
 * `pilot` is "ferrune:open-pilot".
 */
export const Channel = {
  state: "vesk:state",
  command: "vesk:command",
  sync: "vesk:sync",
  workspace: "ferrune:workspace",
  agency: "ferrune:agency",
  agencyReply: "ferrune:agency-reply",
  pilot: "ferrune:open-pilot",
  workspaceReply: "ferrune:workspace-reply",
  ready: "vesk:ready",
  media: "vesk:media",
  securityKey: "vesk:security-key",
  frameInUse: "vesk:frame-in-use",
  mediaAction: "vesk:media-action",
  backToTab: "vesk:back-to-tab",
  history: "vesk:history",
  tabActivity: "vesk:tab-activity",
  sidePanel: "vesk:side-panel",
  codeCall: "vesk:code-call",
} as const
export type Channel = (typeof Channel)[keyof typeof Channel]

export const SIDE_PANEL_METHODS = [
  "setPanelBehavior",
  "getPanelBehavior",
  "setOptions",
  "getOptions",
  "open",
  "close",
  "getLayout",
] as const
/**
 * Indexing by `number` makes a union of the entries, which needs the `as const` above.
 */
export type SidePanelMethod = (typeof SIDE_PANEL_METHODS)[number]

// Set by the build that ships a published policy; the reserved host never resolves.
export const PRIVACY_URL = "https://ferrune.invalid/privacy"
