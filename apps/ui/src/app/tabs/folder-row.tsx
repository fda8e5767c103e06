/*
 * Draws the header of a pinned folder, either as a button that folds it or as a field for its
 * name. `naming` decides between the two. Folding, renaming and the menu are orders to the bridge,
 * while typing, dragging and dropping go through `send`, so the text being typed comes back as a
 * prop.
 */
import { glyphIcon, TextField } from "@ferrune/interface/kit"
import { memo, type Send } from "@ferrune/interface/runtime"
import { FOLDER_NAME_MAX, type FolderId, type PinnedFolder } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import { dragSource, dropTarget } from "../drag/drag-and-drop.ts"
import type { DropMark } from "../drag/marks.ts"
import { folderHeaderSlot } from "../drag/slots.ts"
import type { Message } from "../message.ts"
import { pointOf } from "../point.ts"
import { transitionName } from "./transition-name.ts"

type FolderNameFieldProps = { readonly id: FolderId; readonly value: string; readonly send: Send<Message> }

/**
 * Enter and Escape are sent without an id, but leaving the field names its folder.
 */
const FolderNameField = ({ id, value, send }: FolderNameFieldProps) => (
  <TextField
    name="App.folderName"
    class="name-field"
    label="Folder Name"
    placeholder="Folder Name"
    maxLength={FOLDER_NAME_MAX}
    value={value}
    typed={(typed) => send({ _tag: "TypedFolderName", value: typed })}
    left={() => send({ _tag: "BlurredFolderName", id })}
    pressed={(key) => {
      // Answers true just for the two keys that it takes; any other key sends nothing from here.
      if (key !== "Enter" && key !== "Escape") return false
      send({ _tag: key === "Enter" ? "PressedEnterInFolderName" : "PressedEscapeInFolderName" })
      return true
    }}
  />
)

type FolderHeaderProps = {
  readonly folder: PinnedFolder
  /** The folder that it is shown in. */
  readonly parent: FolderId | null
  /**
   * The place among the items of `parent`, tabs and folders alike.
   */
  readonly index: number
  readonly mark: DropMark
  readonly dragged: boolean
  readonly named: boolean
  /**
   * The text in the name field, or null when the folder isn't being named. An emptied field is "",
   * which is why the checks compare with null.
   */
  readonly naming: string | null
  readonly send: Send<Message>
}

/**
 * Spread on the header only while it isn't being named. Otherwise a drag in the field could take
 * the folder along, and a right click there would open the folder's menu in place of the field's
 * own.
 */
const gestures = ({ folder: { id, collapsed }, parent, index, send }: FolderHeaderProps) => ({
  ...dropTarget(
    "tabs and folders",
    ({ down }) => folderHeaderSlot(id, collapsed, { folder: parent, index, size: 1 }, down),
    send,
  ),
  ...dragSource({ _tag: "Folder", id }, send),
  onContextMenu: (event: MouseEvent) => {
    // Keeps the built-in menu from opening along with the folder's.
    event.preventDefault()
    order({ _tag: "ShowFolderMenu", id, ...pointOf(event) })
  },
})

/**
 * The browser fires two clicks before a double click, so `ToggleFolderCollapsed` is ordered twice
 * before `EditFolderName`, and the two toggles cancel out.
 */
export const FolderHeader = memo("FolderHeader", (props: FolderHeaderProps) => {
  const { folder, mark, dragged, named, naming, send } = props
  const { id, name, collapsed } = folder
  const glyph = glyphIcon(collapsed ? "folder" : "folder-open")
  return (
    <div
      class={classList({ dragged }, "row ink", mark)}
      {...transitionName(`folder-${id}`, named)}
      {...(naming === null ? gestures(props) : {})}
    >
      {naming === null ? (
        <button
          type="button"
          class="select"
          title={name}
          aria-expanded={!collapsed}
          onClick={() => order({ _tag: "ToggleFolderCollapsed", id })}
          onDblClick={() => order({ _tag: "EditFolderName", id })}
        >
          {glyph}
          <span class="label" dir="auto">
            {name}
          </span>
        </button>
      ) : (
        <>
          {glyph}
          <FolderNameField id={folder.id} value={naming} send={send} />
        </>
      )}
    </div>
  )
})
