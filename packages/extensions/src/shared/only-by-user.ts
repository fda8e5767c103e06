/** What would come upon the user unasked, with what Chromium says then. */
export const ONLY_BY_USER: ReadonlyMap<string, string> = new Map([
  ["downloads.open", "User gesture required"],
  ["permissions.request", "This function must be called during a user gesture"],
  ["sidePanel.open", "`sidePanel.open()` may only be called in response to a user gesture."],
])
