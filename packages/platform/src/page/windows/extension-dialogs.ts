import { setTimeout as wait } from "node:timers/promises"
import { keyboardOf } from "../../keyboard/keyboard.ts"
import type { PageDialog } from "../../shared/host-events.ts"
import type { NativePage } from "../page.ts"
import { MAX_IN_A_ROW, MAX_MESSAGE } from "./dialogs.ts"

const QUIET_MS = 60_000
const PAUSE_MS = 1_000

/** Without a press in an extension's page between them. */
const rows = new WeakMap<NativePage, { readonly count: number; readonly at: number }>()

/** What pages said while the user was elsewhere, the last word of each. */
const unheard = new WeakMap<NativePage, PageDialog>()

const sayLater = async (page: NativePage, dialog: PageDialog): Promise<void> => {
  const isWaiting = unheard.has(page)
  unheard.set(page, dialog)
  if (isWaiting) return
  await page.whenInSight()
  const last = unheard.get(page) ?? dialog
  unheard.delete(page)
  await show(page, last)
}

/**
 * For an extension's page that lies above this one. Waits until the user is there, and all the extension's pages stand still with it.
 * What needs no answer therefore holds none of them up.
 */
export const showExtensionDialog = async (page: NativePage, dialog: PageDialog): Promise<string | undefined> => {
  if (dialog.kind === "alert" && !page.isInSight) return void sayLater(page, dialog)
  await page.whenInSight()
  return show(page, dialog)
}

/** What would keep the user from everything else is answered unseen for a while. */
const show = async (page: NativePage, dialog: PageDialog): Promise<string | undefined> => {
  const { host } = page.view
  if (page.isDestroyed || host === undefined) return undefined
  const { count, at } = rows.get(page) ?? { count: 0, at: 0 }
  const goesOn = keyboardOf(host).pressedGuestAt < at && performance.now() < at + QUIET_MS
  if (goesOn && count >= MAX_IN_A_ROW) return wait(PAUSE_MS, undefined)
  const shown = { ...dialog, message: dialog.message.slice(0, MAX_MESSAGE) }
  const answer = await page.pages.dialogHandler?.(page, shown, new AbortController().signal)
  rows.set(page, { count: goesOn ? count + 1 : 1, at: performance.now() })
  return answer
}
