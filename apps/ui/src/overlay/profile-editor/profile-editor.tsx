/*
 * Shows the editor for one profile, with a name field and two groups of icons, hung at the anchor
 * that the browser state gives. What is edited is looked up through editedProfile each time, so
 * the layer closes by itself when the profile goes. A picked icon is sent at once, while a typed
 * name waits in the draft until Enter or a press beside the editor. The colours come from the
 * theme of the edited profile, which need not be the active one.
 */
import { Dialog, profileIcon, TextField } from "@ferrune/interface/kit"
import { focusElement, selectElementText } from "@ferrune/interface/runtime"
import { themeVariables } from "@ferrune/interface/theme"
import {
  backdropOf,
  DEFAULT_THEME,
  PROFILE_EMOJIS,
  PROFILE_GLYPHS,
  PROFILE_NAME_MAX,
  type Profile,
  type ProfileIcon,
} from "@ferrune/protocol"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { editedProfile, type Own, type ProfileEditorMessage, update } from "./update.ts"

type Props = LayerProps<Own, ProfileEditorMessage>

const GLYPHS: ReadonlyArray<ProfileIcon> = PROFILE_GLYPHS.map((name) => ({ _tag: "Glyph", name }))
const EMOJIS: ReadonlyArray<ProfileIcon> = PROFILE_EMOJIS.map((emoji) => ({ _tag: "Emoji", emoji }))

/**
 * Serves as key, label and title of a choice, so it must be unique within its group.
 */
const nameOf = (icon: ProfileIcon): string => (icon._tag === "Glyph" ? icon.name : icon.emoji)

const choices = (label: string, icons: ReadonlyArray<ProfileIcon>, current: ProfileIcon, send: Props["send"]) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame of its own
  <div class="icon-choices" role="group" aria-label={label}>
    {icons.map((icon) => {
      // The name alone doesn't say which icon is in use: both groups are compared with the same
      // current icon, so its tag has to match as well.
      const name = nameOf(icon)
      return (
        <button
          key={name}
          type="button"
          class="ink"
          aria-label={name}
          title={name}
          aria-pressed={icon._tag === current._tag && name === nameOf(current)}
          onClick={() => send({ _tag: "PickedIcon", icon })}
        >
          {profileIcon(icon)}
        </button>
      )
    })}
  </div>
)

/**
 * The field shows the draft if there is one. An emptied field has the draft "", which is not null,
 * so the old name doesn't jump back in while typing.
 */
const picker = ({ name, icon }: Profile, { model, open, send }: Props) => (
  <Dialog label={`Edit ${name}`} class="profile-editor" leaving={!open}>
    <header>
      {profileIcon(icon)}
      <TextField
        name="ProfileEditor.name"
        label="Profile Name"
        placeholder="Profile Name"
        maxLength={PROFILE_NAME_MAX}
        value={model.draft ?? name}
        typed={(value) => send({ _tag: "TypedName", value })}
        pressed={(key) => {
          // Other keys are reported as not used here, and typing goes on as usual.
          if (key !== "Enter") return false
          send({ _tag: "PressedEnterInName" })
          return true
        }}
      />
    </header>
    {choices("Icons", GLYPHS, icon, send)}
    <hr />
    {choices("Emoji", EMOJIS, icon, send)}
  </Dialog>
)

export const ProfileEditor = defineLayer<Own, ProfileEditorMessage>({
  name: "ProfileEditor",
  // The profile's id is the key, so an editor for another profile counts as a new one. Null, for
  // no editor or a missing profile, hides it.
  shows: (state) => editedProfile(state)?.profile.id ?? null,
  exitMillis: 150,
  backdrop: false,
  initial: { draft: null },
  // The draft is dropped and the whole name selected, so that typing replaces it.
  opened: () => [{ draft: null }, [focusElement("ProfileEditor.name"), selectElementText("ProfileEditor.name")]],
  update,
  style: (shown) => {
    const edited = editedProfile(shown)
    if (edited === null) return {}
    const { profile, anchor } = edited
    // A profile whose theme is not in the list gets the default theme's colours.
    const theme = shown.themes.find(({ id }) => id === profile.themeId) ?? DEFAULT_THEME
    return {
      ...themeVariables(backdropOf(theme, shown.appearance)),
      "--anchor-x": `${anchor.x}px`,
      "--anchor-y": `${anchor.y}px`,
    }
  },
  view: (props) => {
    const edited = editedProfile(props.shown)
    if (edited === null) return null
    // The area around the editor catches presses. While it is open they keep the typed name; once
    // it is leaving they are sent as PressedOutside, which the update of this editor doesn't
    // handle.
    return (
      <>
        <div
          class="outside"
          onPointerDown={() => props.send({ _tag: props.open ? "PressedBeside" : "PressedOutside" })}
        />
        {picker(edited.profile, props)}
      </>
    )
  },
})
