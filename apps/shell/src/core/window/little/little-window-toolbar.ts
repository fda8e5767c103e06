/*
 * Gives a little window's toolbar its actions and the state that it draws. Copying an address puts
 * a toast on the window's record, and a delayed effect takes it off again; both changes publish.
 * littleWindowOf turns the record and its live page into the protocol's shape.
 */
import type { RazaziVav, RazaziVavId, RazaziVavNavigation, ToastKind } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../cores.ts"
import type { LittleWindow } from "../../state/records.ts"
import { markdownLink } from "../../tabs/link-sites.ts"
import { nextToastId, TOAST_MS } from "../toast.ts"

/** What the toolbar of a little window shows and does. */
export const makeLittleWindowToolbar = (browser: Cores) => {
  const setToast = (little: LittleWindow, toast: LittleWindow["toast"]) => {
    little.toast = toast
    browser.window.publish()
  }

  const showLittleWindowToast = (little: LittleWindow, kind: ToastKind) => {
    // The wait of an earlier toast would otherwise clear this one before its own TOAST_MS are
    // over.
    little.toastWait?.interruptUnsafe()
    setToast(little, { id: nextToastId(), kind })
    const end = Effect.sync(() => setToast(little, null))
    little.toastWait = browser.runFork(Effect.delay(end, TOAST_MS))
  }

  return {
    copyLittleWindowUrl: (little: LittleWindow, kind: "CopiedUrl" | "CopiedMarkdownUrl") => {
      const { page } = little.view
      if (page.isDestroyed()) return
      browser.desktop.writeText(kind === "CopiedUrl" ? page.url() : markdownLink(page.title(), page.url()))
      showLittleWindowToast(little, kind)
    },
    navigateLittleWindow: (id: RazaziVavId, navigation: RazaziVavNavigation) => {
      // An id that is no longer in the map leaves page undefined, and the calls below do nothing.
      const page = browser.window.littleWindows.get(id)?.view.page
      if (navigation === "Back") page?.goBack()
      else if (navigation === "Forward") page?.goForward()
      else page?.reload()
    },
    focusedLittleWindow: (): LittleWindow | undefined => {
      const focused = browser.windows.focusedWindow()
      // Matched by identity, so focus in the main window gives undefined.
      return focused && [...browser.window.littleWindows.values()].find(({ window }) => window === focused)
    },
    littleWindowOf: ({ id, owner, view, favicon, title, toast, search }: LittleWindow): RazaziVav => {
      const { page } = view
      // Address, loading and history flags are read from the page at each call; the title comes
      // from the record, which events keep current.
      return {
        id,
        profile: owner.id,
        url: page.url(),
        title,
        favicon: browser.pictures.iconUrl(favicon, owner, page.url()),
        loading: page.isLoading(),
        canGoBack: page.canGoBack(),
        canGoForward: page.canGoForward(),
        toast,
        ...(search && { finding: search.finding }),
      }
    },
  }
}
