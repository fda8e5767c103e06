import { Context, type Effect, type Scope, type Stream } from "effect"
import type { WebAnswer } from "./answer.ts"
import type { Size } from "./geometry.ts"
import type { Page, RequestGuard } from "./page.ts"
import type { Session, SessionHandlers, SessionOptions } from "./session.ts"
import type { UiRequest } from "./ui-host.ts"
import type { View } from "./view.ts"
import type { HostWindow } from "./window.ts"

export interface EngineCapabilities {
  readonly extensions: boolean
  readonly isolatedWorlds: boolean
  readonly pictureInPicture: boolean
  readonly widevine: "Unsupported" | "Pending" | "Ready"
}

export interface ConsoleMessage {
  readonly level: "debug" | "info" | "warning" | "error"
  readonly message: string
}

export interface OffscreenPage {
  readonly page: Page
  readonly resize: (size: Size) => void
}

export interface Automation {
  /** A hidden page that renders at that size, never slowed down, refusing every new window. */
  readonly createOffscreenPage: (session: Session, size: Size) => Effect.Effect<OffscreenPage, never, Scope.Scope>
  /** A hidden page without network or permissions whose scripts reach the host through `__vesk.call`. */
  readonly createScriptHost: (
    call: (tag: string, payload: unknown) => Effect.Effect<unknown>,
    onConsole: (message: ConsoleMessage) => void,
  ) => Effect.Effect<{ readonly page: Page }, never, Scope.Scope>
}

/** A document that the application itself answers. */
export interface ServedDocument {
  readonly url: string
  readonly answer: (request: UiRequest) => Promise<WebAnswer>
}

export interface UntrustedCertificate {
  readonly url: string
  /** The engine's name of what is wrong, such as "ERR_CERT_DATE_INVALID". */
  readonly error: string
  readonly fingerprint: string
  readonly mainFrame: boolean
  /** Shows the page that meets it. */
  readonly window?: HostWindow | undefined
}

export interface ClientCertificate {
  readonly subject: string
  readonly issuer: string
}

export interface CertificateHandlers {
  /** Nothing lets the engine refuse as usual; a question that answers true trusts the certificate for this load. */
  readonly untrusted: (certificate: UntrustedCertificate) => Effect.Effect<boolean> | undefined
  readonly chooseClient: (
    url: string,
    certificates: ReadonlyArray<ClientCertificate>,
  ) => Effect.Effect<number | undefined>
}

export interface ProcessGone {
  /** "Renderer" for what draws a page, "Browser" for the engine as a whole. */
  readonly process: string
  /** In the engine's words, e.g. "crashed" or "killed". */
  readonly reason: string
}

export class Engine extends Context.Service<
  Engine,
  {
    readonly runtimeVersions?: { readonly shellRuntime: string; readonly chromium: string }
    readonly version: string
    readonly processesGone: Stream.Stream<ProcessGone>
    readonly capabilities: EngineCapabilities
    readonly automation?: Automation
    /** Asked where no page's own guard is, about what programs did there before. */
    readonly guardPrograms?: (mayRequest: RequestGuard) => void
    readonly createPageView: (session: Session) => View
    /**
     * A page with a storage of its own that reaches one host alone, such as `127.0.0.1:8080`. Whatever it asks for is
     * refused.
     */
    readonly createConfinedView: (host: string) => Effect.Effect<View, never, Scope.Scope>
    /** A page with a storage of its own that shows this document and reaches nothing else. */
    readonly createServedView: (partition: string, document: ServedDocument) => Effect.Effect<View, never, Scope.Scope>
    readonly createSession: (
      options: SessionOptions,
      handlers: SessionHandlers,
    ) => Effect.Effect<Session, never, Scope.Scope>
    readonly handleCertificates: (handlers: CertificateHandlers) => Effect.Effect<void, never, Scope.Scope>
  }
>()("vesk/Engine") {}
