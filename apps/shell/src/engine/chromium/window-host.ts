import { WindowHost } from "@ferrune/engine"
import { Effect, Layer } from "effect"
import { ChromiumPlatform } from "./chromium-platform.ts"
import { hostWindowOf } from "./host-window.ts"

export const windowHostLayer = Layer.effect(
  WindowHost,
  Effect.map(ChromiumPlatform, ({ windows }) =>
    WindowHost.of({
      hasFocus: () => windows.all.some((window) => window.hasFocus),
      createWindow: ({ size, minimumSize, fullScreenable }) =>
        hostWindowOf(
          windows.createWindow({
            ...size,
            minimumWidth: minimumSize.width,
            minimumHeight: minimumSize.height,
            fullScreenable: fullScreenable ?? true,
          }),
        ),
      focusedWindow: () => {
        const focused = windows.all.find((window) => window.hasFocus)
        return focused && hostWindowOf(focused)
      },
    }),
  ),
)
