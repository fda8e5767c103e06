import { join } from "node:path"
import { UiHost } from "@ferrune/engine"
import { Effect, Layer } from "effect"
import { ICONS_SCHEME, serveIcons } from "../extensions/toolbar.ts"
import { ChromiumPlatform } from "./chromium-platform.ts"
import { engineLayer } from "./engine.ts"
import { uiHostLayer } from "./ui-host.ts"
import { makeWidgetHandler } from "./widget-document.ts"
import { windowHostLayer } from "./window-host.ts"

const WIDGET_RUNTIME = "widget-runtime.js"

/** Serves the icons of extensions, and the document in which the interface shows widgets of mods. */
export const hostedDocuments = Layer.effectDiscard(
  Effect.gen(function* () {
    const { chromium, extensions } = yield* ChromiumPlatform
    const { serveUi } = yield* UiHost
    serveUi(ICONS_SCHEME, serveIcons(extensions))
    serveUi("vesk-widget", makeWidgetHandler(join(chromium.interfaceFiles, WIDGET_RUNTIME)))
  }),
)

/** The page engine on the installed Chromium: `Engine`, `WindowHost` and `UiHost`. */
export const chromiumServices = engineLayer.pipe(Layer.provideMerge(Layer.mergeAll(uiHostLayer, windowHostLayer)))

export const chromiumEngine = Layer.provideMerge(hostedDocuments, chromiumServices)
