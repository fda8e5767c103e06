import type { HostDocument } from "../host/host-document.ts"
import { TO_CHROMIUM } from "../shared/keyboard/signs.ts"
import { unlessGone } from "../unless-gone.ts"
import { inFrontOf } from "./foreign-documents.ts"

const CONTROL = process.platform === "darwin" ? 4 : 2

/** Nothing but Chromium's own key for it takes a window back to its size, and no other key of ours is one to Chromium. */
export const unzoom = ({ session }: HostDocument): Promise<unknown> =>
  unlessGone(
    inFrontOf(session).send("Input.dispatchKeyEvent", {
      type: "rawKeyDown",
      key: TO_CHROMIUM,
      modifiers: CONTROL,
      windowsVirtualKeyCode: "0".charCodeAt(0),
      // Chromium itself looks at no key without it.
      nativeVirtualKeyCode: 1,
    }),
  )
