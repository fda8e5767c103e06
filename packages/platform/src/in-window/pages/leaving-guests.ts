import { loadedDocuments } from "../documents.ts"
import { isGuest } from "../keyboard/guests.ts"
import { register } from "../registry.ts"

const SAVES_WITHIN_MS = 300

/** Pages of extensions save what they hold when they hear that they go. Chromium takes nothing more from them once it ends. */
const sendGuestsAway = async (): Promise<void> => {
  const guests = [document, ...loadedDocuments()].flatMap((one) => [...one.querySelectorAll("iframe")].filter(isGuest))
  for (const guest of guests) guest.remove()
  if (guests.length > 0) await new Promise((resolve) => setTimeout(resolve, SAVES_WITHIN_MS))
}

export const functions = register({ "pages.sendGuestsAway": sendGuestsAway })
