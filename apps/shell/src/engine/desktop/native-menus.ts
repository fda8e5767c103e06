import type { ChoiceSection, Desktop, EditRole, MenuItem } from "@ferrune/engine"
import { type EditCommand, editText, type MenuEntry, type NativeWindow, openMenu } from "@ferrune/platform"
import { Effect } from "effect"
import type { ChromiumPlatform } from "../chromium/chromium-platform.ts"
import { windows as natives } from "../chromium/natives.ts"
import { acceleratorText } from "./accelerator-text.ts"

type Menus = Pick<Desktop["Service"], "popup" | "popupAppMenu" | "setAppMenu" | "choose">

interface Editing {
  readonly label: string
  readonly accelerator?: string
  readonly command: EditCommand
}

const EDITING: Readonly<Record<EditRole, Editing>> = {
  Undo: { label: "Undo", accelerator: "CmdOrCtrl+Z", command: "undo" },
  Redo: { label: "Redo", accelerator: "CmdOrCtrl+Shift+Z", command: "redo" },
  Cut: { label: "Cut", accelerator: "CmdOrCtrl+X", command: "cut" },
  Copy: { label: "Copy", accelerator: "CmdOrCtrl+C", command: "copy" },
  Paste: { label: "Paste", accelerator: "CmdOrCtrl+V", command: "paste" },
  Delete: { label: "Delete", command: "delete" },
  SelectAll: { label: "Select All", accelerator: "CmdOrCtrl+A", command: "selectAll" },
}

const pictureOf = (png: Uint8Array | undefined) => png && `data:image/png;base64,${Buffer.from(png).toString("base64")}`

interface Drawn {
  readonly rows: ReadonlyArray<MenuEntry>
  /** What each item does, by its id. */
  readonly runs: ReadonlyArray<() => void>
}

const draw = (window: NativeWindow, menu: ReadonlyArray<MenuItem>): Drawn => {
  const runs: Array<() => void> = []

  const rowOf = (item: MenuItem): MenuEntry => {
    switch (item._tag) {
      case "Action": {
        const { label, enabled = true, checked, icon, accelerator } = item
        const keys = accelerator && acceleratorText(accelerator)
        const id = runs.push(item.run) - 1
        return { type: "item", id, label, isEnabled: enabled, isChecked: checked, icon: pictureOf(icon), keys }
      }
      case "Edit": {
        const { command, ...edit } = EDITING[item.role]
        return rowOf({ _tag: "Action", ...edit, run: () => editText(window, command) })
      }
      case "Submenu": {
        const { label, items, enabled = true, icon } = item
        return { type: "submenu", label, isEnabled: enabled, icon: pictureOf(icon), rows: items.map(rowOf) }
      }
      case "Header":
        return { type: "header", label: item.label }
      case "Separator":
        return { type: "separator" }
    }
  }

  return { rows: menu.map(rowOf), runs }
}

const itemsOf = (sections: ReadonlyArray<ChoiceSection>, choose: (id: string) => void): ReadonlyArray<MenuItem> =>
  sections.flatMap(({ title, choices }, index): ReadonlyArray<MenuItem> => {
    const items = choices.map(
      ({ id, label }): MenuItem => ({ _tag: "Action", label: label || "Untitled", run: () => choose(id) }),
    )
    return [
      ...(index === 0 ? [] : [{ _tag: "Separator" } as const]),
      { _tag: "Header", label: title },
      ...(items.length > 0 ? items : [{ _tag: "Action", label: "None Found", enabled: false, run: () => {} } as const]),
    ]
  })

const submenuOf = (menu: ReadonlyArray<MenuItem>, label: string): ReadonlyArray<MenuItem> =>
  menu.flatMap((item) => (item._tag === "Submenu" && item.label === label ? item.items : []))

export const makeMenus = ({ windows, pages }: ChromiumPlatform["Service"]): Menus => {
  let appMenu = (): ReadonlyArray<MenuItem> => []
  const focusedWindow = () => windows.front ?? windows.all[0]

  const open = async (window: NativeWindow, items: ReadonlyArray<MenuItem>, at?: { x: number; y: number }) => {
    const { rows, runs } = draw(window, items)
    const page = pages.all.find(({ view }) => view.isFocused && view.host === window.host)
    const { menuGuest: guest } = window
    window.menuGuest = undefined
    const chosen = await openMenu(window, { rows, at })
    await (guest ? guest.whenIn() : page?.menus.returnFocus())
    if (chosen !== undefined) runs[chosen]?.()
  }

  return {
    popup: (items, window, x, y) => {
      const native = window ? natives.nativeOf(window) : focusedWindow()
      const at = x === undefined || y === undefined ? undefined : { x, y }
      if (native) void open(native, items, at)
    },
    popupAppMenu: (label, window, x, y) => {
      const items = label === null ? appMenu() : submenuOf(appMenu(), label)
      if (items.length > 0) void open(natives.nativeOf(window), items, { x, y })
    },
    setAppMenu: (make) => {
      appMenu = make
    },
    choose: (window, sections) =>
      Effect.promise(async () => {
        let chosen: string | undefined
        const items = itemsOf(sections, (id) => {
          chosen = id
        })
        await open(natives.nativeOf(window), items)
        return chosen
      }),
  }
}
