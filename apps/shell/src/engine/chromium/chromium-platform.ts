import type { Extensions, StoreClient } from "@ferrune/extensions"
import type { Application, Chromium, Pages, Sessions, Windows } from "@ferrune/platform"
import { Context } from "effect"

/** The native objects that the services of this engine, and the native desktop, stand on. */
export class ChromiumPlatform extends Context.Service<
  ChromiumPlatform,
  {
    readonly application: Application
    readonly chromium: Chromium
    readonly windows: Windows
    readonly pages: Pages
    readonly sessions: Sessions
    readonly extensions: Extensions
    readonly store: StoreClient
  }
>()("vesk/ChromiumPlatform") {}
