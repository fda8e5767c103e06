import { EXTENSION_FILES } from "../../shared/extension-files.ts"
import { openPolicy, POLICY, SECRET_NAME } from "../../shared/open-policy.ts"
import type { RuledRequest } from "../../shared/rules/rule.ts"
import { releasedWith } from "../pages/pages.ts"
import { frameOf } from "../pages/shown-frames.ts"
import { register } from "../registry.ts"
import { isVisited, needsHeaders } from "./active-rules.ts"
import { type RequestEvent, typeOf } from "./request-event.ts"

type AnsweredRequest = Pick<RuledRequest, "url" | "type">

const FILES = `https://*.${EXTENSION_FILES}`

/**
 * A document's policy binds extensions too, since Chromium doesn't know them here. No stranger knows the secret, which is new for
 * each document, and the files are those that extensions open to the page.
 */
export const openDocument = (partition: string, { url, type }: AnsweredRequest, headers: Headers): boolean => {
  const policy = headers.get(POLICY)
  if (!policy || !isVisited(partition, url)) return false
  const secret = crypto.randomUUID()
  headers.set(POLICY, openPolicy(policy, FILES, secret))
  // With this header the page around a frame reads the other one too, and could bring its own styles in.
  const isToldAround = type === "sub_frame" && headers.has("timing-allow-origin")
  if (!isToldAround) headers.append("server-timing", `${SECRET_NAME};desc=${secret}`)
  return true
}

const openPolicies = ({ frame, partition }: { readonly frame: string; readonly partition: string }): void => {
  const documents = frameOf(frame).request.createWebRequestInterceptor({
    urlPatterns: ["*://*/*"],
    resourceTypes: ["main-frame", "sub-frame"],
    blocking: true,
    includeHeaders: "cors",
  })
  releasedWith(frame, documents, "headersreceived", (plain) => {
    const event = plain as RequestEvent
    const headers = new Headers(event.response?.headers)
    const request = { url: event.request.url, type: typeOf(event.request) }
    const isOwnFile = URL.parse(request.url)?.hostname.endsWith(".invalid")
    // Where rules change headers too, Chromium would hear only one of both.
    if (isOwnFile || needsHeaders(partition) || !openDocument(partition, request, headers)) return
    event.setResponseHeaders(headers)
  })
}

export const functions = register({ "pages.openPolicies": openPolicies })
