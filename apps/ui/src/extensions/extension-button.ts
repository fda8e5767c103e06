/*
 * Keeps an element looking like an extension's toolbar button by observing the action's state and
 * writing it into the element's image, title and badge. Clicks and context menus are sent to the
 * main process, but only when the element is in the toolbar.
 */
import { ownAddress } from "@ferrune/interface/kit"
import { mount } from "@ferrune/interface/runtime"
import type { ProfileId } from "@ferrune/protocol"
import { ShellBridge } from "../bridge/index.ts"
import type { ActionState } from "../bridge/vesk.ts"

type Args = {
  readonly profile: ProfileId
  readonly id: string
  /** The profile is private. */
  readonly ephemeral: boolean
  /** The address bar is in the sidebar. */
  readonly sidebar: boolean
  /** Elsewhere the surrounding component answers clicks. */
  readonly toolbar: boolean
}

const draw = (element: HTMLElement, { icon, title, badge, color }: ActionState): void => {
  const image = element.querySelector("img")
  const address = ownAddress(icon)
  // Assigning src can load the image again even if it is the same, so it is set only when the
  // address differs.
  if (image && image.src !== address) image.src = address
  element.title = title || element.ariaLabel || ""
  const mark = element.querySelector<HTMLElement>(".extension-badge")
  if (mark === null) return
  mark.textContent = badge
  mark.style.backgroundColor = color
}

/** Gives an element the look of an extension's toolbar button, and in the toolbar what it does. */
export const ExtensionButton = mount("extensions/ExtensionButton", (element, first: Args) => {
  // The listeners read args when an event comes, so a changed placement counts without adding them
  // again.
  let args = first
  const observe = () =>
    ShellBridge.observeAction(args.profile, args.ephemeral, args.id, (state) => draw(element, state))
  let stop = observe()

  const activate = (event: Event) => {
    if (!args.toolbar) return
    // The click is fully answered here, and neither the browser's own menu nor surrounding
    // handlers should act on it.
    event.preventDefault()
    event.stopPropagation()
    const { x, y, width, height } = element.getBoundingClientRect()
    ShellBridge.sendNow({
      _tag: "ActivateExtension",
      profile: args.profile,
      id: args.id,
      menu: event.type === "contextmenu",
      anchor: { x, y, width, height },
      alignment: args.sidebar ? "bottom right" : "bottom left",
    })
  }
  element.addEventListener("click", activate)
  element.addEventListener("contextmenu", activate)

  return {
    follow: (next: Args) => {
      const isOther = next.profile !== args.profile || next.id !== args.id
      // Must come before observe, which reads the profile and id from args.
      args = next
      if (!isOther) return
      stop()
      stop = observe()
    },
    end: () => {
      stop()
      element.removeEventListener("click", activate)
      element.removeEventListener("contextmenu", activate)
    },
  }
})
