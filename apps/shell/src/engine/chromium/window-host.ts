/*
 * Provides the engine's WindowHost from the platform's windows, wrapping each one that it hands
 * out with `hostWindowOf`. The window mode is read from the environment once, when the layer is
 * built, and holds for each window created later.
 */
import { WindowHost } from "@ferrune/engine"
import { Effect, Layer } from "effect"
import { windowModeOf } from "../../process/environment.ts"
import { ChromiumPlatform } from "./chromium-platform.ts"
import { hostWindowOf } from "./host-window.ts"

export const windowHostLayer = Layer.effect(
  WindowHost,
  Effect.gen(function* () {
    const { windows } = yield* ChromiumPlatform
    const mode = yield* windowModeOf(process.env)
    return WindowHost.of({
      hasFocus: () => windows.all.some((window) => window.hasFocus),
      createWindow: ({ size, minimumSize, fullScreenable, title }) =>
        hostWindowOf(
          windows.createWindow({
            ...size,
            title,
            minimumWidth: minimumSize.width,
            minimumHeight: minimumSize.height,
            fullScreenable: fullScreenable ?? true,
            // Chromium can't make a window hidden: it would come, go and come again.
            appearsEmpty: mode === "shown",
          }),
        ),
      focusedWindow: () => {
        // Without a front window this gives back the empty value itself, so `hostWindowOf` gets
        // only real windows.
        const { front } = windows
        return front && hostWindowOf(front)
      },
    })
  }),
)
