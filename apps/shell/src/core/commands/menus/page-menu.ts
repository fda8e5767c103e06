import type { ContextMenuRequest, HostWindow, MenuItem, Page } from "@ferrune/engine"
import { isWebLink } from "../../../process/web-link.ts"
import type { Cores } from "../../cores.ts"
import type { ProfileRecord } from "../../state/records.ts"
import { opensFromPage } from "../../tabs/link-sites.ts"
import { action, inGroups } from "./menu-items.ts"

const MAX_SUGGESTIONS = 5

const editingItems = ({ editable, selection }: ContextMenuRequest): ReadonlyArray<MenuItem> => {
  if (editable) return (["Cut", "Copy", "Paste"] as const).map((role) => ({ _tag: "Edit", role }))
  return selection === "" ? [] : [{ _tag: "Edit", role: "Copy" }]
}

const spellingItems = (page: Page, request: ContextMenuRequest): ReadonlyArray<MenuItem> => {
  const { editable, misspelledWord: word, suggestions } = request
  if (!editable || word === "") return []
  const guesses = suggestions
    .slice(0, MAX_SUGGESTIONS)
    .map((guess) => action(guess, () => page.replaceMisspelling(guess)))
  return [
    ...(guesses.length > 0 ? guesses : [action("No Guesses Found", () => {}, false)]),
    action("Learn Spelling", () => page.learnSpelling(word)),
  ]
}

/** What a right click on a page offers, in whichever window the page is. */
export const makePageMenu = (browser: Cores) => {
  const linkItems = (page: Page, url: string): ReadonlyArray<MenuItem> => {
    if (url === "") return []
    // A page must not lead to local files and the browser's own pages by way of a link.
    return [action("Open Link in New Tab", () => page.openLink(url), opensFromPage(url))]
  }

  /** Its page is no site, and lies where Chromium opens no tabs: that is up to the profile. */
  const extensionLinkItems = (owner: ProfileRecord, extension: string, url: string): ReadonlyArray<MenuItem> => {
    if (url === "") return []
    const mayOpen = isWebLink(url) || owner.session.extensions.ownerOf(url) === extension
    return [action("Open Link in New Tab", () => browser.tabs.open(owner, url, false, "Today"), mayOpen)]
  }

  const imageItems = (page: Page, { image, sourceUrl, x, y }: ContextMenuRequest): ReadonlyArray<MenuItem> =>
    image
      ? [
          action("Copy Image", () => page.copyImageAt(x, y)),
          action("Copy Image Address", () => browser.desktop.writeText(sourceUrl)),
        ]
      : []

  return {
    /** The page's window is named, as a click in one that lay behind opens the menu before that has the keyboard. */
    contextMenu: (
      page: Page,
      request: ContextMenuRequest,
      owner: ProfileRecord = browser.tabs.ownerOf(page),
      window: HostWindow = browser.window.host,
    ) => {
      const { extensions } = owner.session
      const extension = extensions.ownerOf(page.url())
      const isSite = extension === undefined
      browser.desktop.popup(
        inGroups(
          isSite ? linkItems(page, request.linkUrl) : extensionLinkItems(owner, extension, request.linkUrl),
          imageItems(page, request),
          spellingItems(page, request),
          editingItems(request),
          [
            action("Back", page.goBack, page.canGoBack()),
            action("Forward", page.goForward, page.canGoForward()),
            action("Reload", page.reload),
          ],
          browser.features.pageMenu(owner, request),
          // Neither other extensions nor the developer tools reach into an extension's page.
          isSite ? extensions.menuItems(page, request) : [],
          isSite ? [action("Inspect Element", () => page.inspectElement(request.x, request.y))] : [],
        ),
        window,
      )
    },

    /** For the small page at an extension's button. */
    popupMenu: (owner: ProfileRecord, extension: string, request: ContextMenuRequest) => {
      const items = inGroups(extensionLinkItems(owner, extension, request.linkUrl), editingItems(request))
      if (items.length > 0) browser.desktop.popup(items, browser.window.host)
    },
  }
}
