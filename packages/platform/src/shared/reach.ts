/** How a document stands when it wants something outside its own frame. */
interface Standing {
  /** The user has just clicked or typed in that very frame. */
  readonly isClicked: boolean
  /** Nothing hides its page. */
  readonly isInFront: boolean
}

/** A video goes on floating when the user leaves its page. */
const FROM_BEHIND = new Set(["float"])

/** By the names of questions and of Chromium's permissions. */
const FREE = new Set([
  // The user is asked, once they see the page.
  ...["media", "location", "geolocation", "notifications"],
  // It waits, or looks for itself who may.
  ...["sight", "forward", "own", "download"],
  // Chromium looks whether the page has the keyboard; one that a program drives asks to "copy" before.
  ...["clipboardReadWrite", "clipboardSanitizedWrite"],
  // Nothing leaves the page.
  ...["filesystem", "check", "step", "lead", "turnedAway", "card", "blocked", "endColor"],
  ...["capturing", "floating", "mediaAction", "mediaReport"],
])

/**
 * Whatever a document does outside its own frame takes a click in that frame, in a page in front. Each way out comes by here,
 * and the lists name what takes less.
 */
export const mayReachOut = (name: string, { isClicked, isInFront }: Standing): boolean =>
  FREE.has(name) || (isClicked && (isInFront || FROM_BEHIND.has(name)))
