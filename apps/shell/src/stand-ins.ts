import { Desktop, Engine, UiHost } from "@ferrune/engine"
import { Effect, Layer, Stream } from "effect"
import { ChromiumPlatform } from "./engine/chromium/chromium-platform.ts"
import { uiHostLayer } from "./engine/chromium/ui-host.ts"
import { windowHostLayer } from "./engine/chromium/window-host.ts"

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

/** Pages are empty frames until the page engine is there. */
const standInEngine = Layer.effect(
  Engine,
  Effect.map(UiHost, (ui) =>
    Engine.of({
      version: "Chromium",
      processesGone: Stream.never,
      capabilities: { extensions: false, isolatedWorlds: true, pictureInPicture: false, widevine: "Unsupported" },
      createPageView: () => ui.createUiView(),
      createSession: (o) =>
        Effect.succeed({
          profile: o.profile,
          ready: Effect.void,
          clearData: () => Effect.void,
          clearSiteData: Effect.void,
          clearCache: Effect.void,
          setCookie: () => Effect.void,
          cookiesFor: () => Effect.succeed([]),
          download: () => {},
          fetch: () => Effect.never,
          extensions: {
            provider: () => undefined,
            activate: () => Effect.void,
            list: () => [],
            has: () => false,
            icon: () => undefined,
            install: () => Effect.succeed(false),
            uninstall: () => {},
            changes: Stream.never,
            tabAdded: () => {},
            tabSelected: () => {},
            tabRemoved: () => {},
            popups: Stream.never,
            sidePanels: Stream.never,
            menuItems: () => [],
            logs: () => [],
          },
        }),
      handleCertificates: () => Effect.void,
    }),
  ),
)
export const chromiumEngine = standInEngine.pipe(Layer.provideMerge(Layer.mergeAll(uiHostLayer, windowHostLayer)))
