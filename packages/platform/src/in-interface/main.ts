import { takeKeys } from "../shared/keyboard/take-keys.ts"
import type { Port } from "../shared/port.ts"
import { KEY_CHANNEL } from "../shared/port.ts"
import { keepFocus } from "./keep-focus.ts"
import { tellLostFiles } from "./lost-files.ts"
import { moveWindow } from "./move-window.ts"
import { openPort } from "./port.ts"
import { stayOnDocument } from "./stay-on-document.ts"
import { handOverTitleRows } from "./title-rows.ts"

const openDocument = (): Port => {
  const port = openPort()
  tellLostFiles(port)
  stayOnDocument()
  keepFocus()
  moveWindow()
  handOverTitleRows()
  takeKeys((key) => port.send(KEY_CHANNEL, key))
  return port
}

// This runs first in every frame of a window. Only the interface documents, right below the top, are given a port.
const isInterface = window !== top && parent === top
if (parent !== top) delete globalThis.ferruneSend
addEventListener("contextmenu", (event) => event.preventDefault())

export const port = isInterface ? openDocument() : undefined
