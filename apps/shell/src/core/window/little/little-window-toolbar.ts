import type { ToastKind } from "@ferrune/protocol"
import { Effect } from "effect"
import { nextToastId, TOAST_MS } from "../../../features/overlays/toasts.ts"
import type { BrowserContext } from "../../context.ts"
import type { SecondaryWindowOperations } from "../../operations.ts"
import type { RazaziVavRecord } from "../../state/records.ts"
import { markdownLink } from "../../tabs/link-sites.ts"

type Toolbar = Pick<
  SecondaryWindowOperations,
  "showRazaziVavToast" | "copyRazaziVavUrl" | "navigateRazaziVav" | "focusedRazaziVav" | "razaziVavOf"
>

/** What the toolbar of a little window shows and does. */
export const makeLittleWindowToolbar = (browser: BrowserContext): Toolbar => {
  const setToast = (little: RazaziVavRecord, toast: RazaziVavRecord["toast"]) => {
    little.toast = toast
    browser.publish()
  }

  const showRazaziVavToast = (little: RazaziVavRecord, kind: ToastKind) => {
    little.toastWait?.interruptUnsafe()
    setToast(little, { id: nextToastId(), kind })
    const end = Effect.sync(() => setToast(little, null))
    little.toastWait = browser.runFork(Effect.delay(end, TOAST_MS))
  }

  return {
    showRazaziVavToast,
    copyRazaziVavUrl: (little, kind) => {
      const { page } = little.view
      if (page.isDestroyed()) return
      browser.desktop.writeText(kind === "CopiedUrl" ? page.url() : markdownLink(page.title(), page.url()))
      showRazaziVavToast(little, kind)
    },
    navigateRazaziVav: (id, navigation) => {
      const page = browser.razaziVavs.get(id)?.view.page
      if (navigation === "Back") page?.goBack()
      else if (navigation === "Forward") page?.goForward()
      else page?.reload()
    },
    focusedRazaziVav: () => {
      const focused = browser.windows.focusedWindow()
      return focused && [...browser.razaziVavs.values()].find(({ window }) => window === focused)
    },
    razaziVavOf: ({ id, owner, view, favicon, title, toast }) => {
      const { page } = view
      return {
        id,
        profile: owner.id,
        url: page.url(),
        title,
        favicon: browser.pictures.iconUrl(favicon, owner),
        loading: page.isLoading(),
        canGoBack: page.canGoBack(),
        canGoForward: page.canGoForward(),
        toast,
      }
    },
  }
}
