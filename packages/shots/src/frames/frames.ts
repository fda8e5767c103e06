import type { CardFrame, FrameInput, FrameKind } from "./card-frame.ts"
import { laptop, phone, tablet } from "./devices.ts"
import { appWindow, bare, browser } from "./windows.ts"

export const FRAMES: Readonly<Record<FrameKind, (input: FrameInput) => CardFrame>> = {
  none: bare,
  window: appWindow,
  browser,
  phone,
  tablet,
  laptop,
}
