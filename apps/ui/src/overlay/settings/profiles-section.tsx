/*
 * Lists the profiles with their theme, an editable name, and buttons to activate them or open more
 * options. The name being typed lives in the overlay's own state, and everything else comes from
 * the browser state. Rows are built by plain functions that pass the section's props along, and
 * changes leave as messages.
 */
import {
  Button,
  glyphIcon,
  IconButton,
  profileGlyph,
  shortcutText,
  systemWindowButtons,
  TextField,
} from "@ferrune/interface/kit"
import { themeVariables } from "@ferrune/interface/theme"
import { backdropOf, DEFAULT_PROFILE_ID, type Profile, type Theme } from "@ferrune/protocol"
import { ActionButton, type SectionProps, SettingsGroup } from "./rows.tsx"
import { SyncSettings } from "./sync-settings.tsx"

/**
 * A missing theme gives undefined and a profile other than the default gives false; the filter
 * drops both, so no stray separator is left. With neither part the text is empty.
 */
const detailOf = (profile: Profile, theme: Theme | undefined): string =>
  profile.private
    ? "Effacé à la fermeture de ce profil ou du navigateur"
    : [theme?.name, profile.id === DEFAULT_PROFILE_ID && "Profil par défaut"].filter(Boolean).join(" · ")

const nameField = ({ id, name, private: isPrivate }: Profile, { own, send }: SectionProps) => {
  // Null means this row is not being edited. A name typed down to nothing is an empty string,
  // which ?? keeps, so the old name does not jump back in.
  const draft = own.nameDraft?.id === id ? own.nameDraft.name : null
  return (
    <TextField
      class="name-in-place"
      label={`Name of ${name}`}
      readOnly={isPrivate}
      value={draft ?? name}
      typed={(value) => send({ _tag: "UpdatedProfileName", id, value })}
      left={() => send({ _tag: "LeftProfileName" })}
      pressed={(key) => {
        // Enter counts only during an edit; otherwise false is returned and nothing is sent.
        if (draft === null || key !== "Enter") return false
        send({ _tag: "LeftProfileName" })
        return true
      }}
    />
  )
}

/** A click by the keyboard has no place of its own. */
const placeOf = (event: MouseEvent & { readonly currentTarget: Element }) => {
  const { left, bottom } = event.currentTarget.getBoundingClientRect()
  // A detail of 0 marks a click without a pointer. The menu then gets the button's lower left
  // corner: with left 300 and bottom 48 it is placed at 300, 48.
  return event.detail === 0 ? { x: left, y: bottom } : { x: event.clientX, y: event.clientY }
}

const profileRow = (profile: Profile, props: SectionProps) => {
  const { shown, send } = props
  const { id, name } = profile
  // The theme may be missing, and the tile then goes without its theme style.
  const theme = shown.themes.find((theme) => theme.id === profile.themeId)
  const isActive = id === shown.activeProfileId
  return (
    <div key={id} class="setting profile-row" aria-current={isActive}>
      <span class="profile-tile theme" style={theme && themeVariables(backdropOf(theme, shown.appearance))}>
        {profileGlyph(profile)}
      </span>
      <div class="profile-text">
        {nameField(profile, props)}
        <small>{detailOf(profile, theme)}</small>
      </div>
      {isActive ? (
        <span class="settled soft">{glyphIcon("check")}Actif</span>
      ) : (
        <Button onClick={() => send({ _tag: "ClickedProfile", id })}>Activer</Button>
      )}
      <IconButton
        icon="more"
        label={`Options de ${name}`}
        title={profile.private ? "Fermer le profil privé" : "Icône, couleur et suppression"}
        onClick={(event) => send({ _tag: "ClickedProfileMore", id, ...placeOf(event) })}
      />
    </div>
  )
}

/**
 * The sync part is keyed by the active profile, so switching profiles mounts it afresh and its
 * local state does not carry over.
 */
export const ProfilesSection = (props: SectionProps) => {
  const { shown, send } = props
  // The modifier differs with the window system: digit 1 is ⌃1 where the system draws the window
  // buttons and ⌃⌥1 elsewhere.
  const keysOf = (digit: number) =>
    systemWindowButtons(shown) ? shortcutText(`⌃${digit}`, true) : shortcutText(`⌃⌥${digit}`, false)
  return (
    <>
      <p class="lead soft">
        Chaque profil conserve ses onglets, son historique, ses connexions et ses extensions. Pour changer de profil,
        utilisez {keysOf(1)}–{keysOf(9)}.
      </p>
      <SettingsGroup>{shown.profiles.map((profile) => profileRow(profile, props))}</SettingsGroup>
      <ActionButton id="NewProfile" label="Nouveau profil" primary shown={shown} send={send} />
      {shown.sync === undefined ? null : <SyncSettings key={shown.activeProfileId} {...shown.sync} />}
    </>
  )
}
