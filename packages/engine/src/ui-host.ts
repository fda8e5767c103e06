import { Context, type Effect, type Stream } from "effect"
import type { WebAnswer } from "./answer.ts"
import type { Page } from "./page.ts"
import type { View } from "./view.ts"

export interface UiMessage {
  readonly page: Page
  readonly fromMainFrame: boolean
  /** Sent by the main frame of an interface view that shows the interface document. */
  readonly fromUiDocument: boolean
  readonly payload: unknown
}

export interface UiRequest {
  /** As documents write it, e.g. `example-icon://host/path`. */
  readonly url: string
  readonly method: string
}

export class UiHost extends Context.Service<
  UiHost,
  {
    readonly createUiView: (role?: "overlay") => View
    readonly loadUi: (view: View, query?: Readonly<Record<string, string>>) => void
    /**
     * Serves a URL scheme to the interface documents until the engine stops. Pictures are shown as plain, small bitmaps, since
     * others may have made them; only those that the browser painted itself are shown as they are.
     */
    readonly serveUi: (
      scheme: string,
      handler: (request: UiRequest) => Effect.Effect<WebAnswer>,
      painter?: "Others" | "Us",
    ) => void
    readonly messages: (channel: string) => Stream.Stream<UiMessage>
  }
>()("vesk/UiHost") {}
