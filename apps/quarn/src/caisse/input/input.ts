/*
 * Plugs code entry into the till: other code can sell by code or recognise a card, and starting it
 * attaches the key and long-press listeners.
 */
import type { TillModule } from "../till.ts"
import { cardCodeOf } from "./codes.ts"
import { listenForKeys } from "./keyboard.ts"
import { listenForLongPress } from "./long-press.ts"
import { sellByCode } from "./selling-by-code.ts"

export const input: TillModule = {
  api: (till) => ({
    sellCode: (code: unknown) => sellByCode(till, code),
    cardCode: (code: unknown) => cardCodeOf(code) !== null,
  }),
  start: (till) => {
    listenForKeys(till)
    listenForLongPress(till)
  },
}
