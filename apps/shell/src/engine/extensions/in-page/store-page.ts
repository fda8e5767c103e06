import { STORE_ORIGIN } from "@ferrune/platform/shared/address-pattern.ts"
import type { PagePort } from "@ferrune/platform/shared/page-port.ts"
import { STORE_SUBJECT, type StoreAnswer, type StoreRequest } from "../shared/store-page.ts"

type Run = (...args: Array<never>) => unknown
type Listener = (extension: object) => void

/** What the store's pages ask before they offer their button, and what is true of every profile here. */
const FACTS = {
  isInIncognitoMode: false,
  isPendingCustodianApproval: false,
  getReferrerChain: "",
  getStoreLogin: "",
  getWebGLStatus: "webgl_allowed",
  getMV2DeprecationStatus: "inactive",
  getFullChromeVersion: { version_number: /Chrome\/([\d.]+)/.exec(navigator.userAgent)?.[1] },
}

/** Gives the store's own pages, and no others, what their button calls in Chromium. */
export const usePort = ({ ask }: PagePort): void => {
  if (location.origin !== STORE_ORIGIN) return
  const page = globalThis as unknown as { chrome?: Record<string, unknown> }
  page.chrome ??= {}
  const { chrome } = page
  const runtime = (chrome.runtime ?? {}) as { lastError?: { readonly message: string } }
  chrome.runtime = runtime
  const listeners = new Set<Listener>()
  // Whenever an extension comes, Chromium renews its own, where it can.
  const define = (name: string, value: object) =>
    Object.defineProperty(chrome, name, { value, configurable: false, writable: false })

  const request = async (wanted: StoreRequest) => {
    const answer = await new Promise<string>((resolve) =>
      ask("own", { subject: STORE_SUBJECT, request: JSON.stringify(wanted) }, resolve),
    )
    const found = JSON.parse(answer) as StoreAnswer
    if ("error" in found) throw new Error(found.error)
    return found
  }
  const list = async () => {
    const found = await request({ _tag: "List" })
    const all = "installed" in found ? found.installed : []
    return all.map((one) => ({ ...one, enabled: true, mayDisable: false, type: "extension", isApp: false }))
  }

  /** The answer goes to the last argument, as everywhere in `chrome`, or to a promise. */
  const answering =
    (run: Run) =>
    (...args: Array<unknown>): Promise<unknown> | undefined => {
      const callback = typeof args.at(-1) === "function" ? (args.pop() as (value?: unknown) => void) : undefined
      const answer = Promise.resolve(run(...(args as Array<never>)))
      if (callback === undefined) return answer
      answer.then(callback, ({ message }: Error) => {
        runtime.lastError = { message }
        try {
          callback("unknown_error")
        } finally {
          delete runtime.lastError
        }
      })
      return undefined
    }

  const install = async ({ id }: { readonly id: string }) => {
    const found = await request({ _tag: "Install", id })
    if (!("isInstalled" in found && found.isInstalled)) return "user_cancelled"
    const installed = (await list()).find((one) => one.id === id)
    if (installed) for (const listener of listeners) listener(installed)
    return ""
  }

  const event = (heard: Set<Listener>) => ({
    addListener: (listener: Listener) => void heard.add(listener),
    removeListener: (listener: Listener) => void heard.delete(listener),
    hasListener: (listener: Listener) => heard.has(listener),
  })
  // Chromium's own functions of that name would install in Chromium itself.
  define("webstorePrivate", {
    ...Object.fromEntries(Object.entries(FACTS).map(([name, fact]) => [name, answering(() => fact)])),
    getExtensionStatus: answering(async (id: string) =>
      (await list()).some((one) => one.id === id) ? "enabled" : "installable",
    ),
    beginInstallWithManifest3: answering(install),
    // All is done by then.
    completeInstall: answering(() => undefined),
  })
  define("management", {
    getAll: answering(list),
    onInstalled: event(listeners),
    ...Object.fromEntries(["onUninstalled", "onEnabled", "onDisabled"].map((name) => [name, event(new Set())])),
  })
}
