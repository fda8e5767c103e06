/*
 * Opens and closes the name fields of tabs and folders in the model, and sends the chosen name
 * when one closes. The follow functions take the id the state asks to rename and focus the field
 * when that id is new. Ending a rename clears the current id at once and remembers it as sent, so
 * the field stays shut while the state still asks for the same id.
 */
import { tabLabel } from "@ferrune/interface/kit"
import { type Command, focusElement, type Next, revealElement, selectElementText } from "@ferrune/interface/runtime"
import type { FolderId, TabId } from "@ferrune/protocol"
import { sendCommand } from "../../bridge/index.ts"
import type { Message } from "../message.ts"
import type { Model } from "../model.ts"

/**
 * `typed` is null until something is typed, which differs from an emptied field. After a rename of
 * x ends, `sent` is x: being asked for x changes nothing, being asked for null clears it, and x
 * can then be opened again.
 */
type Renaming<Id> = { readonly current: Id | null; readonly typed: string | null; readonly sent: Id | null }

/** Follows what the state asks to rename; a name that was just sent doesn't open its field again. */
const follow = <Id>(renaming: Renaming<Id>, asked: Id | null): Renaming<Id> =>
  asked !== null && (asked === renaming.current || asked === renaming.sent)
    ? renaming
    : { current: asked, typed: null, sent: null }

/**
 * Nothing is focused while the id stays the same, or the text would be selected again in the
 * middle of typing.
 */
const focusStarted = (before: unknown, after: unknown, name: string): ReadonlyArray<Command<never>> =>
  after === null || after === before ? [] : [revealElement(name), focusElement(name), selectElementText(name)]

export const followTabRename = (model: Model, asked: TabId | null): Next<Model, Message> => {
  const { current, typed, sent } = follow(
    { current: model.renamingTab, typed: model.tabName, sent: model.renamedTab },
    asked,
  )
  // The label is taken only when the rename moves to another tab, so it stays as it was at the
  // start even if the tab's title changes meanwhile.
  const tab = current === model.renamingTab ? undefined : model.browser?.tabs.find(({ id }) => id === current)
  const firstTabName = tab ? tabLabel(tab) : model.firstTabName
  return [
    { ...model, renamingTab: current, tabName: typed, firstTabName, renamedTab: sent },
    focusStarted(model.renamingTab, current, "App.tabName"),
  ]
}

export const followFolderRename = (model: Model, asked: FolderId | null): Next<Model, Message> => {
  const { current, typed, sent } = follow(
    { current: model.renaming, typed: model.folderName, sent: model.renamed },
    asked,
  )
  return [
    { ...model, renaming: current, folderName: typed, renamed: sent },
    focusStarted(model.renaming, current, "App.folderName"),
  ]
}

const endTabRename = (model: Model, name: string): Next<Model, Message> => {
  const { renamingTab } = model
  // With no rename under way there is nothing to send, so a late call leaves the model alone.
  if (renamingTab === null) return [model]
  return [
    { ...model, renamingTab: null, tabName: null, renamedTab: renamingTab },
    [sendCommand({ _tag: "RenameTab", id: renamingTab, name })],
  ]
}

const renamedTabOf = ({ browser, renamingTab }: Model) => browser?.tabs.find(({ id }) => id === renamingTab)

export const commitTabName = (model: Model): Next<Model, Message> => {
  const tab = renamedTabOf(model)
  // Only null falls back to the label; an emptied field is sent as an empty name.
  return endTabRename(model, model.tabName ?? (tab === undefined ? "" : tabLabel(tab)))
}

/**
 * Drops what was typed and sends the stored name again, or an empty one if there is none.
 */
export const keepTabName = (model: Model): Next<Model, Message> => endTabRename(model, renamedTabOf(model)?.name ?? "")

const endFolderRename = (model: Model, typed: string | null): Next<Model, Message> => {
  const { renaming, browser } = model
  if (renaming === null) return [model]
  // Typed text wins even when empty; otherwise the folder's present name is sent.
  const name = typed ?? browser?.folders.find(({ id }) => id === renaming)?.name ?? ""
  return [
    { ...model, renaming: null, folderName: null, renamed: renaming },
    [sendCommand({ _tag: "RenameFolder", id: renaming, name })],
  ]
}

export const commitFolderName = (model: Model): Next<Model, Message> => endFolderRename(model, model.folderName)

export const keepFolderName = (model: Model): Next<Model, Message> => endFolderRename(model, null)
