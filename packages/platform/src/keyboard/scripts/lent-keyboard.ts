import type {} from "../../page/scripts/document/driver.ts"
import type { collectKeys } from "../document/collected-keys.ts"

/**
 * While a program borrows the keyboard, whatever else is typed is the user's, wherever it arrives. Also tells of keys
 * that are sent to find out who has the keyboard; the page sees none of them.
 */
export const lendKeyboard = (
  isProbe: (event: KeyboardEvent) => boolean,
  keys: ReturnType<typeof collectKeys>,
): typeof keys => {
  const { listen, on, push } = ferrune

  listen(window, "mousedown", keys.hideNothing)
  listen(window, "keyup", (event: KeyboardEvent) => {
    if (!event.isTrusted) return
    if (!isProbe(event)) return void keys.ownerOf(event)
    event.stopImmediatePropagation()
    push("probe", { key: event.key, isPassing: ferrune.receive("handsKeyboardOn", null), ...keys.typing() })
  })
  on("lend", (loan: Parameters<typeof keys.begin>[0]) => keys.begin({ ...loan, home: loan.isBorrower ? null : window }))
  on("expectKeys", keys.expect)
  on("releaseKeys", keys.release)
  on("takeBack", keys.leave)
  return keys
}
