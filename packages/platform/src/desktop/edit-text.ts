import type { NativeWindow } from "../window/window.ts"

export type EditCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "pasteAndMatchStyle" | "delete" | "selectAll"

/** Edits the text that has the keyboard, in whatever view and frame of the window. */
export const editText = ({ host }: NativeWindow, command: EditCommand): void => {
  // Of all kinds of key events this one tells no script of a key.
  host?.session.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] }).catch((cause: unknown) => {
    if (!host.isClosed) console.error("Text could not be edited", cause)
  })
}
