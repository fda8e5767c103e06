import type { Extensions, StoreClient } from "@ferrune/extensions"
import type { Application, Chromium, Pages, Sessions, Windows } from "@ferrune/platform"
import { Context } from "effect"
import type { SecurityKeyRunner } from "../webauthn/host.ts"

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
    /** Gives a page its way to the user's security keys. Absent where there is no program for them. */
    readonly makeKeyRunner?: (() => SecurityKeyRunner) | undefined
  }
>()("vesk/ChromiumPlatform") {}
