import type { Point } from "@ferrune/engine"
import type { Entry, MenuContent, MenuEntry } from "../../shared/host-requests.ts"
import { pointedAt } from "../pointer.ts"
import { register } from "../registry.ts"
import { createModal, element } from "./modal.ts"

const drawEntry = ({ label, isEnabled, icon }: Entry): HTMLButtonElement =>
  element(
    "button",
    { className: "item", role: "menuitem", disabled: !isEnabled },
    ...(icon === undefined ? [] : [element("img", { src: icon, alt: "" })]),
    element("span", {}, label),
  )

const drawRow = (row: MenuEntry): HTMLElement => {
  switch (row.type) {
    case "separator":
      return element("hr", {})
    case "header":
      return element("header", {}, row.label)
    case "submenu": {
      const opener = Object.assign(drawEntry(row), { ariaHasPopup: "menu" })
      return element("div", { className: "branch" }, opener, drawMenu(row.rows))
    }
    case "item": {
      const item = Object.assign(drawEntry(row), { value: String(row.id) })
      if (row.isChecked !== undefined) {
        Object.assign(item, { role: "menuitemcheckbox", ariaChecked: String(row.isChecked) })
      }
      if (row.keys !== undefined) item.append(element("kbd", {}, row.keys))
      return item
    }
  }
}

const drawMenu = (rows: ReadonlyArray<MenuEntry>): HTMLElement =>
  element("div", { className: "menu", role: "menu", tabIndex: -1 }, ...rows.map(drawRow))

const itemsOf = (menu: Element | null): ReadonlyArray<HTMLElement> => [
  ...(menu?.querySelectorAll<HTMLElement>(":scope > .item:enabled, :scope > .branch > .item:enabled") ?? []),
]

/** The item that a key leads to. */
const itemFrom = (focused: Element, key: string): HTMLElement | null | undefined => {
  const items = itemsOf(focused.closest(".menu"))
  const at = items.indexOf(focused as HTMLElement)
  switch (key) {
    case "ArrowDown":
      return items[(at + 1) % items.length]
    case "ArrowUp":
      return items.at(at === -1 ? -1 : at - 1)
    case "Home":
      return items[0]
    case "End":
      return items.at(-1)
    case "ArrowRight":
      return itemsOf(focused.nextElementSibling)[0]
    case "ArrowLeft":
      return focused.closest(".branch > .menu")?.parentElement?.querySelector<HTMLElement>(".item")
  }
}

/** A finger comes down again within this of where its long press opened the menu. */
const SAME_PLACE_PX = 16

/** Judged by the place: a finger's target is the nearest thing to press, which may lie beside it. */
const isBeside = (
  dialog: HTMLDialogElement,
  held: Point | undefined,
  { pointerType, clientX, clientY }: PointerEvent,
): boolean =>
  (held && pointerType === "touch" && Math.hypot(clientX - held.x, clientY - held.y) < SAME_PLACE_PX) ||
  (dialog.getRootNode() as ShadowRoot).elementFromPoint(clientX, clientY) === dialog

const followInput = (dialog: HTMLDialogElement, held: Point | undefined): void => {
  dialog.addEventListener("keydown", (event) => {
    dialog.classList.add("by-keys")
    if (event.key === "Tab") event.preventDefault()
    else itemFrom(event.target as Element, event.key)?.focus()
  })
  dialog.addEventListener("pointermove", ({ target }) => {
    dialog.classList.remove("by-keys")
    ;(target as Element).closest<HTMLElement>(".item, .menu")?.focus()
  })
  dialog.addEventListener("pointerdown", (event) => {
    if (isBeside(dialog, held, event)) dialog.close()
  })
  // Otherwise its tap would go to what lies beneath.
  dialog.addEventListener("touchstart", (event) => {
    if (!dialog.open) event.preventDefault()
  })
  dialog.addEventListener("click", ({ target, isTrusted }) => {
    const item = (target as Element).closest("button")
    if (!item || !isTrusted) return
    if (item.value === "") itemFrom(item, "ArrowRight")?.focus()
    else dialog.close(item.value)
  })
}

const KEYBOARD_IS_BACK_WITHIN_MS = 500
let open: HTMLDialogElement | undefined

/** Resolves to the id of the chosen item, or to null when the menu was dismissed. */
const openMenu = ({ rows, at }: MenuContent): Promise<number | null> => {
  open?.close()
  const dialog = createModal("menus")
  const place = at ?? pointedAt()
  // A button's menu is told its place, and no finger was held there.
  const held = at ? undefined : place
  const corner = element("i", {})
  Object.assign(corner.style, { left: `${place.x}px`, top: `${place.y}px` })
  const menu = drawMenu(rows)
  dialog.append(corner, menu)
  followInput(dialog, held)
  dialog.showModal()
  menu.focus()
  open = dialog
  return new Promise((resolve) => {
    dialog.addEventListener("close", () => {
      dialog.remove()
      resolve(dialog.returnValue === "" ? null : Number(dialog.returnValue))
    })
  })
}

addEventListener("resize", () => open?.close())
// Where the keyboard follows the pointer, it leaves the window for a moment with that.
addEventListener("blur", () => {
  const left = open
  setTimeout(() => left?.querySelector(":focus") ?? left?.close(), KEYBOARD_IS_BACK_WITHIN_MS)
})

export const functions = register({ "menus.open": openMenu })
