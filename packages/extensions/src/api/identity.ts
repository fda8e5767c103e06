import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface Details {
  readonly url: string
  readonly interactive?: boolean
  readonly timeoutMsForNonInteractive?: number
}

interface Flow {
  readonly extension: LoadedExtension
  readonly tab: number
  readonly returned: (url: string) => void
}

const QUIET_MS = 10_000

/** Where a service sends the user back to, under the id that the service knows. No server is there. */
const isReturn = ({ id }: LoadedExtension, url: string): boolean => URL.parse(url)?.host === `${id}.chromiumapp.org`

/** Signing in to a service happens in a tab, which closes when the service gives its answer. */
export const makeIdentity = () => {
  const flows = new Set<Flow>()

  const signIn = async ({ extension, tabs }: Caller, url: string, isActive: boolean, patience?: number) => {
    const tab = tabs.open(url, isActive)
    const answer = Promise.withResolvers<string>()
    const flow: Flow = { extension, tab: tab.id, returned: answer.resolve }
    flows.add(flow)
    void tab.whenClosed().then(() => answer.reject(new Error("The user did not approve access.")))
    const timer =
      patience === undefined
        ? undefined
        : setTimeout(() => answer.reject(new Error("User interaction required.")), patience)
    try {
      return await answer.promise
    } finally {
      clearTimeout(timer)
      flows.delete(flow)
      tabs.find(tab.id)?.close()
    }
  }

  const api: ApiFunctions = {
    "identity.launchWebAuthFlow": (caller, { url, interactive = false, ...details }: Details) => {
      if (!/^https?:/i.test(url))
        throw new Error("The auth url has an invalid scheme. Only http:// and https:// schemes are allowed.")
      const patience = interactive ? undefined : (details.timeoutMsForNonInteractive ?? QUIET_MS)
      return signIn(caller, url, interactive, patience)
    },
    // The browser itself has no accounts.
    "identity.getProfileUserInfo": () => ({ email: "", id: "" }),
    "identity.getAccounts": () => [],
    "identity.removeCachedAuthToken": () => {},
    "identity.clearAllCachedAuthTokens": () => {},
  }

  /** For each document that a tab is about to load: true when it is only an answer. */
  const takes = (tab: number, url: string): boolean => {
    const flow = [...flows].find((one) => one.tab === tab && isReturn(one.extension, url))
    flow?.returned(url)
    return flow !== undefined
  }

  return { api, takes }
}
