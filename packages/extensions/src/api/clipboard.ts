import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions, Caller } from "./api.ts"

/** For those parts of an extension that are in web pages. Its other contexts have Chromium's own. */
export const clipboardApi = ({ handlers }: PartitionContext): ApiFunctions => {
  /** The user is asked once, and about the extension. */
  const mayRead = async (caller: Caller): Promise<boolean> => {
    const { extension, content } = caller
    if (extension.has("clipboardRead")) return true
    const permissions = ["clipboardRead"]
    if (
      !content?.isOwnPage ||
      !(await content.isCalledUpon()) ||
      !(await handlers.approvePermissions(extension, { permissions }))
    )
      return false
    extension.kept.change({ granted: [...new Set([...extension.kept.values.granted, ...permissions])] })
    return true
  }

  return {
    "clipboard.readText": async (caller) => {
      const { content } = caller
      const hasTakenKeyboard = content?.isOwnPage === true && (await content.hasTakenKeyboard())
      if (await mayRead(caller)) return content?.readClipboard()
      // Extensions take it for this alone, and would give it back only with what they read.
      if (hasTakenKeyboard) await content.giveKeyboardBack()
      throw new Error("Read permission denied.")
    },
    "clipboard.writeText": async (caller, text: string) => {
      const { extension, content } = caller
      // What the user copied elsewhere is theirs.
      const isOpen = content?.isOwnPage === true && (await content.hasKeyboard())
      if (!isOpen && !extension.has("clipboardWrite")) throw new Error("Write permission denied.")
      await content?.writeClipboard(String(text))
    },
  }
}
