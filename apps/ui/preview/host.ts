import { type BrowserState, CONTENT_INSET, pageTopOf } from "@ferrune/protocol"
import { Documents } from "./documents.ts"
import { initialState } from "./initial-state.ts"

declare global {
  var preview: Documents
}

const parameters = new URLSearchParams(location.search)

const frame = (view: string): HTMLIFrameElement => {
  const element = document.createElement("iframe")
  element.name = view || "main"
  const query = new URLSearchParams({ view, id: parameters.get("id") ?? "", command: parameters.get("command") ?? "" })
  element.src = `/${view === "kit" ? "kit" : "index"}.html?${query}`
  return element
}

/** The box of the overlay document: the window, or no more than a find bar or a toast needs. */
const overlayBox = (state: BrowserState): string => {
  const top = pageTopOf(state.addressBar)
  const left = state.sidebarVisible ? state.sidebarWidth : CONTENT_INSET
  if (state.overlay?._tag === "Find") return `inset: ${top - 4}px 4px auto auto; width: 372px; height: 76px`
  if (state.overlay?._tag === "SplitDrop") return `inset: ${top}px 8px 8px ${left}px; width: auto; height: auto`
  if (state.overlay !== null || state.menu !== null || state.toast === null)
    return "inset: 0; width: 100%; height: 100%"
  if (state.toast.kind === "Zoomed") return `inset: ${top - 4}px 4px auto auto; width: 152px; height: 64px`
  return `inset: auto auto 8px calc(50% + ${left / 2}px - 160px); width: 312px; height: 72px`
}

const overlay = parameters.has("view") ? undefined : frame("overlay")

const UNFOCUSED: ReadonlySet<string> = new Set(["Peek", "PermissionPrompt", "SplitDrop"])

/** The main process hands the keyboard over with most overlays, and takes it back when they close. */
const focus = ({ overlay: next }: BrowserState, before: BrowserState["overlay"]): void => {
  if (next?._tag === before?._tag) return
  if (next === null) frames[0]?.focus()
  else if (!UNFOCUSED.has(next._tag)) overlay?.contentWindow?.focus()
}

let placed: BrowserState["overlay"] = null
const place = (state: BrowserState): void => {
  focus(state, placed)
  placed = state.overlay
  const used = state.overlay !== null || state.menu !== null || state.toast !== null
  // The exit animation still has to be seen, but takes no input from the window below.
  overlay?.setAttribute("style", `${overlayBox(state)}; pointer-events: ${used ? "auto" : "none"}`)
}

globalThis.preview = new Documents(initialState(parameters), place)
place(preview.state)
overlay?.addEventListener("load", () => focus(preview.state, null))
document.body.append(frame(parameters.get("view") ?? ""), ...(overlay === undefined ? [] : [overlay]))
