import { command, drawn } from "@ferrune/interface/runtime"

const ROWS = ".profile-pane.active [data-tab]"

/** When the row is gone where the keyboard was, it goes on from the nearest one. */
const keepFocusCommand = command("tabs/KeepFocus", {
  run: async () => {
    const row = document.querySelector(":focus-visible")?.closest(ROWS)
    if (row == null) return
    const rows = [...document.querySelectorAll(ROWS)]
    const at = rows.indexOf(row)
    await drawn()
    // A page that comes up in the tab's place has the keyboard.
    if (row.isConnected || document.activeElement !== document.body || !document.hasFocus()) return
    const nearest = [...rows.slice(at + 1), ...rows.slice(0, at).reverse()].find(({ isConnected }) => isConnected)
    nearest?.querySelector<HTMLElement>(".select")?.focus()
  },
})
export const keepFocus = keepFocusCommand({})
