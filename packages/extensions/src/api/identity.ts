import { setTimeout as wait } from "node:timers/promises"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { ApiFunctions, Caller } from "./api.ts"

interface Details {
  readonly url: string
  readonly interactive?: boolean
  readonly timeoutMsForNonInteractive?: number
  readonly abortOnLoadForNonInteractive?: boolean
}

interface Flow {
  readonly extension: LoadedExtension
  readonly tab: number
  readonly returned: (url: string) => void
}

const QUIET_MS = 10_000
/** Nobody sees such a page, nor can close it. */
const LONGEST_QUIET_MS = 60_000

/** Where a service sends the user back to, under the id that the service knows. No server is there. */
const isReturn = ({ id }: LoadedExtension, url: string): boolean => URL.parse(url)?.host === `${id}.chromiumapp.org`

/** What shows the service's pages. */
interface Place {
  readonly id: number
  readonly close: () => void
  /** Settles with the reason when no answer will come. */
  readonly failed: Promise<string>
}

/** The user signs in to a service in a tab, which closes when the service gives its answer. What needs no user is never seen. */
export const makeIdentity = () => {
  const flows = new Set<Flow>()

  const inTab = ({ tabs }: Caller, url: string): Place => {
    const { id, whenClosed } = tabs.open(url, true)
    const failed = whenClosed().then(() => "The user did not approve access.")
    return { id, failed, close: () => tabs.find(id)?.close() }
  }

  const unseen = ({ tabs }: Caller, url: string, details: Omit<Details, "url">): Place => {
    const { timeoutMsForNonInteractive: patience = QUIET_MS, abortOnLoadForNonInteractive: isBrief = true } = details
    const { loaded, ...page } = tabs.openUnseen(url)
    const isOver = wait(Math.min(patience, LONGEST_QUIET_MS), undefined, { ref: false })
    const failed = Promise.race([isOver, ...(isBrief ? [loaded] : [])]).then(() => "User interaction required.")
    return { ...page, failed }
  }

  const answerIn = async (extension: LoadedExtension, { id, failed, close }: Place): Promise<string> => {
    const answer = Promise.withResolvers<string>()
    const flow: Flow = { extension, tab: id, returned: answer.resolve }
    flows.add(flow)
    void failed.then((reason) => answer.reject(new Error(reason)))
    try {
      return await answer.promise
    } finally {
      flows.delete(flow)
      close()
    }
  }

  const api: ApiFunctions = {
    "identity.launchWebAuthFlow": (caller, { url, interactive = false, ...details }: Details) => {
      if (!/^https?:/i.test(url))
        throw new Error("The auth url has an invalid scheme. Only http:// and https:// schemes are allowed.")
      return answerIn(caller.extension, interactive ? inTab(caller, url) : unseen(caller, url, details))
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
