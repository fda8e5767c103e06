/*
 * Translates the questions of a native session into calls on its profile's handlers. Permission
 * requests are first sorted by askedFor, and only those that belong to the site reach the profile.
 * Permission and sign-in requests are effects, run through the session's runner and wrapped so
 * that a failure becomes a refusal or no sign-in. Native pages are exchanged for their records on
 * the way.
 */
import type { SessionHandlers } from "@ferrune/engine"
import {
  applicationFor,
  type NativePermissionRequest,
  type NativeSessionHandlers,
  type NativeSignInRequest,
} from "@ferrune/platform"
import { plainName } from "@ferrune/platform/shared/foreign-text.ts"
import { Effect } from "effect"
import { appNameOf, appSchemeOf, askedFor } from "../asked-permissions.ts"
import { downloadOf } from "./download.ts"
import { pageOf } from "./pages.ts"
import { safeAnswer } from "./safe-answer.ts"

/** Runs an answer for as long as the session lives. */
export type RunAnswer = <Answer>(answer: Effect.Effect<Answer>) => Promise<Answer>

/**
 * Names the scheme of an outside link and the application that would open it. An address without a
 * usable scheme gives null, and then no application is looked up.
 */
const linkOf = Effect.fnUntraced(function* (address: string | undefined) {
  const scheme = appSchemeOf(address)
  if (scheme === null) return null
  const name = yield* Effect.promise(() => applicationFor(scheme))
  return { scheme, app: appNameOf(name ?? "") }
})

const requestPermission = Effect.fn("ChromiumEngine.requestPermission")(function* (
  handlers: SessionHandlers,
  { page, permission, mediaTypes, externalUrl, url, isMainFrame }: NativePermissionRequest,
) {
  const asked = askedFor(permission, { mediaTypes, externalUrl })
  // Anything not left to the site is decided here: "Granted" gives true, every other tag false.
  if (asked._tag !== "Site") return asked._tag === "Granted"
  const link = yield* linkOf(externalUrl)
  const { permissions } = asked
  return yield* handlers.requestPermission({
    page: pageOf(page),
    requestingUrl: url,
    mainFrame: isMainFrame,
    permissions,
    link,
  })
})

const hostOf = ({ isProxy, host, port, url }: NativeSignInRequest): string =>
  isProxy ? `${host}:${port}` : (URL.parse(url)?.host ?? host)

/** The questions of a native session, asked of its profile. */
export const sessionHooks = (handlers: SessionHandlers, run: RunAnswer): NativeSessionHandlers => ({
  requestPermission: (request) => run(safeAnswer(requestPermission(handlers, request), false, "A permission request")),
  checkPermission: ({ page, permission, url, mediaType }) => {
    // Unlike a request, a check carries at most one media type; without one the list is empty.
    const asked = askedFor(permission, { mediaTypes: mediaType === undefined ? [] : [mediaType] })
    if (asked._tag !== "Site") return asked._tag === "Granted"
    return handlers.checkPermission({ page: pageOf(page), requestingOrigin: url, permissions: asked.permissions })
  },
  notifyingOrigins: () => handlers.allowedOrigins("Notifications"),
  blockNotifications: (origin) => handlers.blockNotifications?.(origin),
  signIn: (request) => {
    const page = pageOf(request.page)
    const { realm, isProxy: proxy } = request
    return run(
      safeAnswer(
        handlers.signIn({ page, host: hostOf(request), realm: plainName(realm), proxy }),
        undefined,
        "A sign-in request",
      ),
    )
  },
  // A download that has no page is passed on without one.
  download: (download) => handlers.download(downloadOf(download, download.page && pageOf(download.page))),
})
