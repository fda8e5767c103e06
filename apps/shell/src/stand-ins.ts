import { Desktop } from "@ferrune/engine"
import { Effect, Layer, Stream } from "effect"
import { ChromiumPlatform } from "./engine/chromium/chromium-platform.ts"

/** What the native desktop will do, until it is there. */
export const standInDesktop = Layer.effect(
  Desktop,
  Effect.map(ChromiumPlatform, ({ application }) =>
    Desktop.of({
      popup: (items) => console.log("menu", items.length),
      popupAppMenu: () => {},
      choose: () => Effect.succeed(undefined),
      ask: (_, box) => Effect.succeed(box.cancelButton ?? 0),
      askWithCheckbox: (_, box) => Effect.succeed({ button: box.cancelButton ?? 0, checked: false }),
      askNow: async (_, box) => box.cancelButton ?? 0,
      pickFile: () => Effect.succeed(undefined),
      share: () => {},
      writeText: () => {},
      writePng: () => Effect.void,
      openPath: () => {},
      reveal: () => {},
      trash: () => Effect.void,
      downloadFinished: () => {},
      setDockIcon: () => false,
      thumbnail: () => Effect.succeed(undefined),
      pixels: () => Effect.succeed(undefined),
      path: (folder) => application.path(folder),
      isPackaged: false,
      version: application.version,
      resourcesPath: "",
      appearance: () => "Light",
      prefersReducedMotion: () => false,
      appearanceChanges: Stream.empty,
      resigned: Stream.empty,
      guardQuit: (guard) => void application.on("beforeQuit", (attempt) => guard() || attempt.cancel()),
      beforeQuit: (listener) => void application.on("beforeQuit", listener),
      willQuit: (listener) => void application.on("willQuit", listener),
      holdQuit: () => {},
      quit: () => void application.quit(),
      isDefaultBrowser: Effect.succeed(false),
      makeDefaultBrowser: Effect.void,
      defaultBrowserRoute: "Direct",
    }),
  ),
)
