import type { DevToolsSession } from "../devtools.ts"
import type { HeldKey } from "../shared/keyboard/pressed-key.ts"
import { unlessGone } from "../unless-gone.ts"

/** Without a time it counts as pressed now. */
export type SentKey = Omit<HeldKey, "time"> & Partial<Pick<HeldKey, "time">>

/** As Chromium's protocol counts them. */
export const modifiersOf = ({ alt, control, meta, shift }: SentKey): number =>
  (alt ? 1 : 0) | (control ? 2 : 0) | (meta ? 4 : 0) | (shift ? 8 : 0)

/** Sends a key to whatever has the focus there. Unlike a real one, Chromium itself leaves it alone. */
export const sendKey = (
  session: DevToolsSession,
  key: SentKey,
  type: "rawKeyDown" | "keyDown" | "keyUp" = "rawKeyDown",
  text = "",
): Promise<unknown> =>
  unlessGone(
    session.send("Input.dispatchKeyEvent", {
      type,
      text,
      key: key.key,
      code: key.code,
      windowsVirtualKeyCode: key.keyCode,
      modifiers: modifiersOf(key),
      location: key.location,
      autoRepeat: key.isRepeat,
      ...(key.time !== undefined && { timestamp: key.time / 1000 }),
    }),
  )
