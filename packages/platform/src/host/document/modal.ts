import boxes from "./boxes.css" with { type: "css" }
import { themedElement } from "./edge.ts"
import menus from "./menus.css" with { type: "css" }
import look from "./modal.css" with { type: "css" }

/** What the interface documents derive their colours from. A window without any keeps the sheet's own. */
const COLOURS = ["color-scheme", "--text", "--text-muted", "--line", "--accent", "--focus", "--palette"]

const wearTheme = ({ style }: HTMLElement): void => {
  const themed = themedElement()
  if (!themed) return
  const theme = getComputedStyle(themed)
  for (const name of COLOURS) style.setProperty(name, theme.getPropertyValue(name))
}

const makeRoot = (): ShadowRoot => {
  const holder = document.createElement("div")
  // Closed to everything else in the window: what is asked here has to be what the user reads.
  const made = holder.attachShadow({ mode: "closed" })
  made.adoptedStyleSheets = [look, boxes, menus]
  document.body.append(holder)
  return made
}

let root: ShadowRoot | undefined
let openCount = 0
let lateFocus: (() => void) | undefined

/** Gives a view the keyboard, or does so once no dialog has it any more. */
export const giveFocus = (focus: () => void): void => {
  if (openCount > 0) lateFocus = focus
  else focus()
}

/** Fields are edited with these; everything else with Control, Alt or a function key would be a shortcut. */
const EDITING = /^([acvxyz]|Backspace|Delete|Home|End|Arrow\w+)$/i

const isShortcut = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  altKey || /^F\d+$/.test(key) || ((ctrlKey || metaKey) && !EDITING.test(key))

/**
 * A dialog above every view. While it is open it has the keyboard, and the application's shortcuts rest; then the view that
 * had the keyboard gets it back.
 */
export const createModal = (className: string): HTMLDialogElement => {
  const dialog = element("dialog", { className })
  wearTheme(dialog)
  dialog.addEventListener("keydown", (event) => {
    if (isShortcut(event)) event.preventDefault()
  })
  dialog.addEventListener("beforetoggle", ({ newState }) => {
    openCount += newState === "open" ? 1 : -1
  })
  dialog.addEventListener("close", () => {
    if (openCount > 0) return
    lateFocus?.()
    lateFocus = undefined
  })
  root ??= makeRoot()
  root.append(dialog)
  return dialog
}

export const element = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<Omit<HTMLElementTagNameMap[Name], "style">>,
  ...children: ReadonlyArray<Node | string>
): HTMLElementTagNameMap[Name] => {
  const made = Object.assign(document.createElement(name), properties)
  made.append(...children)
  return made
}
