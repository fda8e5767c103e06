/*
 * Opens the headers of documents at addresses that extensions may visit, so that what they add can
 * pass. One function decides and edits the headers in place; the other attaches it to a frame, and
 * stands back while the partition's rules need headers, because the rules' own listener then does
 * the same work.
 */
import { openHeaders } from "../../shared/open-policy.ts"
import type { RuledRequest } from "../../shared/rules/rule.ts"
import { releasedWith } from "../pages/pages.ts"
import { frameOf } from "../pages/shown-frames.ts"
import { register } from "../registry.ts"
import { isVisited, needsHeaders } from "./active-rules.ts"
import { type RequestEvent, typeOf } from "./request-event.ts"

/** Where an extension may come, the headers let pass what it adds. */
export const openDocument = (
  partition: string,
  { url, type }: Pick<RuledRequest, "url" | "type">,
  headers: Headers,
): boolean => isVisited(partition, url) && openHeaders(headers, type === "sub_frame")

/**
 * Callers may ask for the same frame repeatedly, and only the first call adds an interceptor. Held
 * weakly, a removed element needs no tidying up.
 */
const opened = new WeakSet<Element>()

export const openPolicies = ({ frame, partition }: { readonly frame: string; readonly partition: string }): void => {
  const element = frameOf(frame)
  if (opened.has(element)) return
  opened.add(element)
  const documents = element.request.createWebRequestInterceptor({
    urlPatterns: ["*://*/*"],
    resourceTypes: ["main-frame", "sub-frame"],
    blocking: true,
    includeHeaders: "cors",
  })
  // Whether rules need headers is asked at each answer, since that can change after this listener
  // was added.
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
