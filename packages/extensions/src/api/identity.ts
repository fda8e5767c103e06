import type { NativePage, RequestAnswer } from "@ferrune/platform"
import type { LoadedExtension } from "../loaded-extension.ts"
import type { PartitionContext } from "../partition-context.ts"
import type { ApiFunctions } from "./api.ts"

interface Details {
  readonly url: string
  readonly interactive?: boolean
  readonly timeoutMsForNonInteractive?: number
}

interface Flow {
  readonly extension: LoadedExtension
  readonly page: NativePage
  readonly returned: (url: string) => void
}

const QUIET_MS = 10_000

/** Where a service sends the user back to, under the id that the service knows. No server is there. */
const isReturn = ({ id }: LoadedExtension, url: string): boolean => URL.parse(url)?.host === `${id}.chromiumapp.org`

/** Signing in to a service happens in a tab, which closes when the service gives its answer. */
export const makeIdentity = ({ handlers }: Pick<PartitionContext, "handlers">) => {
  const flows = new Set<Flow>()

  const signIn = async (extension: LoadedExtension, url: string, isActive: boolean, patience?: number) => {
    const page = handlers.createTab(url, isActive)
    const answer = Promise.withResolvers<string>()
    const flow: Flow = { extension, page, returned: answer.resolve }
    flows.add(flow)
    const stop = page.on("event", ({ _tag }) => {
      if (_tag === "Destroyed") answer.reject(new Error("The user did not approve access."))
    })
    const timer =
      patience === undefined
        ? undefined
        : setTimeout(() => answer.reject(new Error("User interaction required.")), patience)
    try {
      return await answer.promise
    } finally {
      clearTimeout(timer)
      stop()
      flows.delete(flow)
      if (!page.isDestroyed) handlers.removeTab(page)
    }
  }

  const api: ApiFunctions = {
    "identity.launchWebAuthFlow": ({ extension }, { url, interactive = false, ...details }: Details) => {
      if (!/^https?:/i.test(url))
        throw new Error("The auth url has an invalid scheme. Only http:// and https:// schemes are allowed.")
      const patience = interactive ? undefined : (details.timeoutMsForNonInteractive ?? QUIET_MS)
      return signIn(extension, url, interactive, patience)
    },
    // The browser itself has no accounts.
    "identity.getProfileUserInfo": () => ({ email: "", id: "" }),
    "identity.getAccounts": () => [],
    "identity.removeCachedAuthToken": () => {},
    "identity.clearAllCachedAuthTokens": () => {},
  }

  /** For each document that a page is about to load. */
  const decide = (page: NativePage, url: string): RequestAnswer | undefined => {
    const flow = [...flows].find((one) => one.page === page && isReturn(one.extension, url))
    if (flow === undefined) return undefined
    flow.returned(url)
    return { _tag: "Deny" }
  }

  return { api, decide }
}
