import { isCommandKey } from "../../shared/keyboard/command-key.ts"
import type {} from "../driver/driver.ts"

const TYPES = /^(.|Enter|Backspace|Delete|Process|Unidentified)$/su

/** What an editor shows in place of a text can't be edited. */
const holdsText = (node: Node): boolean =>
  node instanceof Text
    ? node.data.trim() !== ""
    : (!(node instanceof HTMLElement) || node.isContentEditable) && [...node.childNodes].some(holdsText)

/** Tells that the user has typed in the document, and whether rich text of theirs is there. Gives what to call for each key. */
export const noteUsersText = (): ((event: KeyboardEvent) => void) => {
  const { listen, on, push } = ferrune
  const editors = new Set<HTMLElement>()
  let isTold = false
  const noteTaken = () => {
    for (const editor of editors) if (!editor.isConnected || !holdsText(editor)) editors.delete(editor)
    if (isTold && editors.size === 0) push("richText", false)
    isTold = editors.size > 0
  }
  // Nobody can ask a document that is already on its way elsewhere.
  listen(navigation as EventTarget, "navigate", noteTaken)
  on("programActed", noteTaken)
  return (event) => {
    if (!TYPES.test(event.key) || isCommandKey(event)) return
    const [target] = event.composedPath()
    if (target instanceof HTMLElement && target.isContentEditable) {
      editors.add(target)
      if (!isTold) push("richText", true)
      isTold = true
    }
    if (ferrune.hasUsersText) return
    ferrune.hasUsersText = true
    push("touched", true)
  }
}
