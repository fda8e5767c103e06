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

const followInput = (dialog: HTMLDialogElement): void => {
  dialog.addEventListener("keydown", (event) => {
    dialog.classList.add("by-keys")
    if (event.key === "Tab") event.preventDefault()
    else itemFrom(event.target as Element, event.key)?.focus()
  })
  dialog.addEventListener("pointermove", ({ target }) => {
    dialog.classList.remove("by-keys")
    ;(target as Element).closest<HTMLElement>(".item, .menu")?.focus()
  })
  dialog.addEventListener("pointerdown", ({ target }) => {
    if (target === dialog) dialog.close()
  })
  dialog.addEventListener("click", ({ target, isTrusted }) => {
    const item = (target as Element).closest("button")
    if (!item || !isTrusted) return
    if (item.value === "") itemFrom(item, "ArrowRight")?.focus()
    else dialog.close(item.value)
  })
}

let open: HTMLDialogElement | undefined

/** Resolves to the id of the chosen item, or to null when the menu was dismissed. */
const openMenu = ({ rows, at = pointedAt() }: MenuContent): Promise<number | null> => {
  open?.close()
  const dialog = createModal("menus")
  const corner = element("i", {})
  Object.assign(corner.style, { left: `${at.x}px`, top: `${at.y}px` })
  const menu = drawMenu(rows)
  dialog.append(corner, menu)
  followInput(dialog)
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

for (const event of ["blur", "resize"]) addEventListener(event, () => open?.close())

export const functions = register({ "menus.open": openMenu })
