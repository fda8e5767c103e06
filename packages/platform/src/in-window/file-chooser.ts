/*
 * Asks the user for one file and answers with it, or with null.
 */
import { element } from "./boxes/modal.ts"
import { register } from "./registry.ts"

/** Chromium opens the system's own chooser. */
const chooseFile = ({ accept }: { accept: string }): Promise<File | null> => {
  const { promise, resolve } = Promise.withResolvers<File | null>()
  const input = element("input", { type: "file", accept, onchange: () => resolve(input.files?.[0] ?? null) })
  // Without a choice no "change" comes, and the promise would stay pending forever.
  input.addEventListener("cancel", () => resolve(null))
  input.showPicker()
  return promise
}

export const functions = register({ "files.choose": chooseFile })
