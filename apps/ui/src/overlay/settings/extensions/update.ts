import type { Next } from "@ferrune/interface/runtime"
import { type BrowserState, extensionIdOf, type ShellCommand, WEB_STORE_URL } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand } from "../../../bridge/index.ts"

export type Args = { readonly shown: BrowserState }

export type Model = {
  /** The typed link or id. */
  readonly input: string
  /** The extension whose removal waits for a second click. */
  readonly removing: string | null
  /** What was installed when the state was last told. */
  readonly known: ReadonlyArray<string>
}

export type Message =
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "UpdatedExtensionInput"; readonly value: string }
  | { readonly _tag: "PressedExtensionInputEnter" | "ClickedInstallTyped" | "ClickedWebStore" | "ClickedCancelRemove" }
  | {
      readonly _tag: "ClickedInstallPopular" | "ClickedExtensionPin" | "ClickedRemoveExtension" | "ClickedConfirmRemove"
      readonly id: string
    }

export const initial: Model = { input: "", removing: null, known: [] }

export const hasExtension = ({ extensions }: BrowserState, id: string | null): boolean =>
  extensions.some((extension) => extension.id === id)

type Note = { readonly tone: "busy" | "error" | "done" | "ready"; readonly text: string }

/** What to say of an install, or of what was typed. */
export const extensionInstallNote = (input: string, shown: BrowserState): Note | null => {
  const { extensionInstall: install } = shown
  const id = extensionIdOf(input)
  if (install?._tag === "Installing") return { tone: "busy", text: "Installing from the Chrome Web Store…" }
  if (install?._tag === "Failed") return { tone: "error", text: `Could not install it: ${install.message}` }
  if (input.trim() === "") return null
  if (id === null) return { tone: "error", text: "Paste a link to an extension’s page in the Chrome Web Store." }
  if (hasExtension(shown, id)) return { tone: "done", text: "This extension is already installed." }
  return { tone: "ready", text: "Ready to install. Press Enter." }
}

export const update = (model: Model, message: Message, { shown }: Args): Next<Model, Message> => {
  const tell = (command: ShellCommand, next = model): Next<Model, Message> => [next, [sendCommand(command)]]
  switch (message._tag) {
    case "ChangedBrowserState": {
      const known = message.state.extensions.map(({ id }) => id)
      const typed = extensionIdOf(model.input) ?? ""
      // What was typed has done its work.
      const isNew = known.includes(typed) && !model.known.includes(typed)
      return [{ ...model, known, input: isNew ? "" : model.input }]
    }
    case "UpdatedExtensionInput":
      return [{ ...model, input: message.value }]
    case "PressedExtensionInputEnter":
    case "ClickedInstallTyped": {
      const id = extensionIdOf(model.input)
      return id === null || hasExtension(shown, id) ? [model] : tell({ _tag: "InstallExtension", id })
    }
    case "ClickedInstallPopular":
      return tell({ _tag: "InstallExtension", id: message.id })
    case "ClickedWebStore":
      return [model, [sendCommand({ _tag: "OpenTab", input: WEB_STORE_URL }), sendCloseOverlay]]
    case "ClickedExtensionPin":
      return tell({ _tag: "ToggleExtensionPinned", id: message.id })
    case "ClickedRemoveExtension":
      return [{ ...model, removing: message.id }]
    case "ClickedConfirmRemove":
      return tell({ _tag: "UninstallExtension", id: message.id }, { ...model, removing: null })
    case "ClickedCancelRemove":
      return [{ ...model, removing: null }]
    default:
      return message satisfies never
  }
}
