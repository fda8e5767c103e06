/*
 * Works out the sentence shown under the link field, and whether an extension is present.
 */
import { type BrowserState, extensionIdOf } from "@ferrune/protocol"

/**
 * A null id matches nothing and gives false.
 */
export const hasExtension = ({ extensions }: BrowserState, id: string | null): boolean =>
  extensions.some((extension) => extension.id === id)

type Note = { readonly tone: "busy" | "error" | "done" | "ready"; readonly text: string }

/** What to say of an install, or of what was typed. */
export const extensionInstallNote = (input: string, shown: BrowserState): Note | null => {
  const { extensionInstall: install } = shown
  const id = extensionIdOf(input)
  // The order matters: a running or failed install is reported before the text is looked at, so
  // even an empty field can carry a note. Emptiness is tested before the id, or a blank field
  // would be called an error.
  if (install?._tag === "Installing") return { tone: "busy", text: "Installing from the Chrome Web Store…" }
  if (install?._tag === "Failed") return { tone: "error", text: `Could not install it: ${install.message}` }
  if (input.trim() === "") return null
  if (id === null) return { tone: "error", text: "Paste a link to an extension's page in the Chrome Web Store." }
  if (hasExtension(shown, id)) return { tone: "done", text: "This extension is already installed." }
  return { tone: "ready", text: "Ready to install. Press Enter." }
}
