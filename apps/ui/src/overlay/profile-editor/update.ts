/*
 * Holds what the profile editor knows and does. The draft is the only state of its own; profile
 * and anchor are read from the browser state through editedProfile for each message. Changes to a
 * profile leave as commands and are not written into the model here.
 */
import type { BrowserState, Profile, ProfileIcon, Rect } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import type { LayerModel, LayerNext } from "../layer/index.ts"

export type Own = {
  /** The name being typed, null while it is untouched. */
  readonly draft: string | null
}

export type ProfileEditorMessage =
  | { readonly _tag: "TypedName"; readonly value: string }
  | { readonly _tag: "PressedEnterInName" }
  | { readonly _tag: "PickedIcon"; readonly icon: ProfileIcon }
  | { readonly _tag: "PressedBeside" }

/**
 * Null without a state, under another overlay, or when no profile has the overlay's id.
 */
export const editedProfile = (
  state: BrowserState | null,
): { readonly profile: Profile; readonly anchor: Rect } | null => {
  if (state?.overlay?._tag !== "EditProfile") return null
  const { id, anchor } = state.overlay
  const profile = state.profiles.find((profile) => profile.id === id)
  return profile === undefined ? null : { profile, anchor }
}

type Model = LayerModel<Own>

/**
 * Only null means untouched. An emptied field gives the draft "" and is sent as it is.
 */
const rename = ({ id }: Profile, draft: string | null) =>
  draft === null ? [] : [sendCommand({ _tag: "RenameProfile", id, name: draft })]

export const update = (model: Model, message: ProfileEditorMessage): LayerNext<Own, ProfileEditorMessage> => {
  const edited = editedProfile(model.browser)
  // With no profile to edit, each message is dropped, and a draft can't be sent to the wrong one.
  if (edited === null) return [model]
  const { profile } = edited
  switch (message._tag) {
    case "TypedName":
      return [{ ...model, draft: message.value }]
    case "PressedEnterInName":
      // The command takes the old draft while the new model forgets it, so pressing Enter twice
      // sends one rename.
      return [{ ...model, draft: null }, rename(profile, model.draft)]
    case "PickedIcon":
      return [model, [sendCommand({ _tag: "SetProfileIcon", id: profile.id, icon: message.icon })]]
    case "PressedBeside":
      // Closes first, then renames. The profile was looked up above, so the rename has its id
      // whatever closing does to the state.
      return [{ ...model, draft: null }, [sendCloseOverlay, ...rename(profile, model.draft)]]
    default:
      return message satisfies never
  }
}
