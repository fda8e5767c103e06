import { createHash } from "node:crypto"
import { once } from "node:events"
import type { UntrustedCertificate } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import type { DevTools } from "../devtools.ts"
import type { NativePage } from "../page/page.ts"
import type { NativePageEvent } from "../page/page-event.ts"
import type { Pages } from "../page/pages.ts"
import type { NativeWindow } from "../window/window.ts"
import { connectToServer } from "./server-connection.ts"

/**
 * Nothing refuses at once. The signal ends the question together with the load that it is about; the window is the one that shows
 * the page.
 */
export type TrustQuestion = (
  server: UntrustedCertificate,
  signal: AbortSignal,
  window: NativeWindow | undefined,
) => Promise<boolean> | undefined

const ERROR_CODES: Readonly<Record<string, number>> = {
  ERR_CERT_COMMON_NAME_INVALID: -200,
  ERR_CERT_DATE_INVALID: -201,
  ERR_CERT_AUTHORITY_INVALID: -202,
  ERR_CERT_CONTAINS_ERRORS: -203,
  ERR_CERT_NO_REVOCATION_MECHANISM: -204,
  ERR_CERT_UNABLE_TO_CHECK_REVOCATION: -205,
  ERR_CERT_REVOKED: -206,
  ERR_CERT_WEAK_SIGNATURE_ALGORITHM: -208,
  ERR_CERT_NON_UNIQUE_NAME: -210,
  ERR_CERT_WEAK_KEY: -211,
  ERR_CERT_NAME_CONSTRAINT_VIOLATION: -212,
  ERR_CERT_VALIDITY_TOO_LONG: -213,
  ERR_CERTIFICATE_TRANSPARENCY_REQUIRED: -214,
}
const ERR_FAILED = -2
const ERR_CERT_INVALID = -207
const CONNECT_TIMEOUT_MS = 10_000
const REMEMBERED_REQUESTS = 500

/** Chromium names the error but not the certificate, which is asked of the server once more. */
const fingerprintOf = async (address: URL): Promise<string> => {
  const socket = await connectToServer(address)
  socket.setTimeout(CONNECT_TIMEOUT_MS, () => socket.destroy(new Error("The server did not show its certificate")))
  await once(socket, "secureConnect")
  const certificate = socket.getPeerX509Certificate()
  socket.destroy()
  if (!certificate) throw new Error("The server has no certificate")
  return `sha256/${createHash("sha256").update(certificate.raw).digest("base64")}`
}

const endsLoad = (event: NativePageEvent): boolean =>
  event._tag === "StartedNavigation"
    ? event.mainFrame && !event.sameDocument
    : event._tag === "StoppedLoading" || event._tag === "RendererGone" || event._tag === "Destroyed"

/** Server certificates that don't verify, of every page in every partition. */
export class Certificates {
  /** Asked for each connection anew: Chromium remembers no answer. */
  question: TrustQuestion | undefined
  readonly #pages: Pages
  /** The servers that were let through once: for no other is anything but a page's own document asked about. */
  readonly #visited = new Set<string>()
  /** What was wrong with the certificate of each page's last request. */
  readonly #refusals = new WeakMap<NativePage, string>()
  /** Which frame last asked for which document. */
  readonly #documents = new Map<string, string>()

  constructor(pages: Pages) {
    this.#pages = pages
    pages.interception.add(({ url, frameId }) => this.#remember(url, frameId))
    // Left to itself, Chromium drops the load without a word and without an address to try again.
    pages.interception.onFailure = (frameId) => {
      const page = this.#pageAtTop(frameId)
      return page !== undefined && this.#refusals.has(page)
    }
    pages.explainFailure = (page, load) => {
      const reason = load.isMainFrame && load.code === ERR_FAILED ? this.#refusals.get(page) : undefined
      return reason === undefined ? load : { ...load, code: ERROR_CODES[reason] ?? ERR_CERT_INVALID, reason }
    }
  }

  async watch({ browser }: DevTools): Promise<void> {
    browser.on("Security.certificateError", (event) => {
      void this.#answer(event).then((action) =>
        browser.send("Security.handleCertificateError", { eventId: event.eventId, action }).catch(() => {}),
      )
    })
    await browser.send("Security.enable")
    await browser.send("Security.setOverrideCertificateErrors", { override: true })
  }

  async #answer({ requestURL: url, errorType: error }: Protocol.Security.CertificateErrorEvent) {
    const page = this.#pageAtTop(this.#documents.get(url))
    const asker = page?.turnedAway.isOver ? undefined : page
    const ending = new AbortController()
    const stop = page?.on("event", (event) => endsLoad(event) && ending.abort())
    try {
      if (await this.#isTrusted(url, error, asker, ending.signal)) return "continue"
    } catch (cause) {
      if (!ending.signal.aborted) console.error("A certificate question failed", cause)
    } finally {
      stop?.()
    }
    // Also where the page has gone on meanwhile: it can come to ever new servers.
    asker?.turnedAway.add()
    if (page && !ending.signal.aborted) this.#refusals.set(page, error)
    return "cancel"
  }

  async #isTrusted(url: string, error: string, asker: NativePage | undefined, signal: AbortSignal): Promise<boolean> {
    const address = new URL(url)
    const mainFrame = asker !== undefined
    if (!mainFrame && !this.#visited.has(address.host)) return false
    const fingerprint = await fingerprintOf(address)
    if (signal.aborted) return false
    const window = asker && this.#pages.windowOf(asker)
    const isTrusted = (await this.question?.({ url, error, fingerprint, mainFrame }, signal, window)) ?? false
    if (isTrusted) this.#visited.add(address.host)
    return isTrusted
  }

  /** The user let a page of that server through, though its certificate didn't verify. */
  isDistrusted(url: string): boolean {
    return this.#visited.has(URL.parse(url)?.host ?? "")
  }

  #pageAtTop(frameId: string | undefined): NativePage | undefined {
    const page = frameId === undefined ? undefined : this.#pages.ofFrame(frameId)
    return page?.frame?.targetId === frameId ? page : undefined
  }

  #remember(url: string, frameId: string): undefined {
    const page = this.#pageAtTop(frameId)
    if (page) this.#refusals.delete(page)
    const [address = url] = url.split("#")
    this.#documents.delete(address)
    this.#documents.set(address, frameId)
    if (this.#documents.size > REMEMBERED_REQUESTS) this.#documents.delete(this.#documents.keys().next().value!)
  }
}
