import type { Page, SessionHandlers } from "@ferrune/engine"
import {
  applicationFor,
  type NativePage,
  type NativePermissionRequest,
  type NativeSessionHandlers,
  type NativeSignInRequest,
} from "@ferrune/platform"
import { Effect } from "effect"
import { appNameOf, appSchemeOf, askedFor } from "../../pages/asked-permissions.ts"
import { downloadOf } from "./download.ts"
import { pages } from "./natives.ts"
import { safeAnswer } from "./safe-answer.ts"

/** Runs an answer for as long as the session lives. */
export type RunAnswer = <Answer>(answer: Effect.Effect<Answer>) => Promise<Answer>

const linkOf = Effect.fnUntraced(function* (address: string | undefined) {
  const scheme = appSchemeOf(address)
  if (scheme === null) return null
  const name = yield* Effect.promise(() => applicationFor(scheme))
  return { scheme, app: appNameOf(name ?? "") }
})

const requestPermission = Effect.fn("ChromiumEngine.requestPermission")(function* (
  handlers: SessionHandlers,
  page: Page,
  { permission, mediaTypes, externalUrl, url, isMainFrame }: NativePermissionRequest,
) {
  const asked = askedFor(permission, { mediaTypes, externalUrl })
  if (asked._tag !== "Site") return asked._tag === "Granted"
  // A camera or microphone request that doesn't say which.
  if (asked.permissions.length === 0) return false
  const link = yield* linkOf(externalUrl)
  const { permissions } = asked
  return yield* handlers.requestPermission({ page, requestingUrl: url, mainFrame: isMainFrame, permissions, link })
})

const hostOf = ({ isProxy, host, port, url }: NativeSignInRequest): string =>
  isProxy ? `${host}:${port}` : (URL.parse(url)?.host ?? host)

/** The questions of a native session, asked of its profile. */
export const sessionHooks = (handlers: SessionHandlers, run: RunAnswer): NativeSessionHandlers => {
  const recordOf = (page: NativePage | undefined) => page && pages.recordOf(page)
  return {
    requestPermission: async (request) => {
      const page = recordOf(request.page)
      return (
        page !== undefined && run(safeAnswer(requestPermission(handlers, page, request), false, "A permission request"))
      )
    },
    checkPermission: ({ page, permission, url }) => {
      const asked = askedFor(permission)
      if (asked._tag !== "Site") return asked._tag === "Granted"
      return handlers.checkPermission({ page: recordOf(page), requestingOrigin: url, permissions: asked.permissions })
    },
    signIn: async (request) => {
      const page = recordOf(request.page)
      if (page === undefined) return undefined
      const { realm, isProxy: proxy } = request
      return run(
        safeAnswer(handlers.signIn({ page, host: hostOf(request), realm, proxy }), undefined, "A sign-in request"),
      )
    },
    download: (download) => handlers.download(downloadOf(download, recordOf(download.page))),
  }
}
