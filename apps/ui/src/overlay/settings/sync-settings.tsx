/*
 * Draws the group for encrypted sync: a line of status, the passphrase form while it is open, and
 * a row of buttons. The status comes from outside, while the form is the component's own state,
 * changed by update in sync-form.ts. offersOf decides from both which buttons there are and what
 * message each sends; the view draws them and disables them all while a sync is busy.
 */
import { Button, TextField } from "@ferrune/interface/kit"
import { component, type Send } from "@ferrune/interface/runtime"
import { MAX_PASSPHRASE_LENGTH, type SyncStatus } from "@ferrune/protocol"
import { Redacted } from "effect"
import { SettingsGroup } from "./rows.tsx"
import {
  EMPTY_FORM,
  hasMismatch,
  isInvalid,
  PASSPHRASE_FIELD,
  type SyncForm,
  type SyncMessage,
  type SyncMode,
  update,
} from "./sync-form.ts"

const CONNECTED = "Vérification chaque minute. La déconnexion conserve vos données locales et le dossier chiffré."
const OFF =
  "Synchronisez vos profils, onglets épinglés, dossiers, thèmes et préférences dans un dossier partagé entre appareils. Les profils privés restent sur cet appareil."

/**
 * The texts that differ between creating a sync and joining one. A mode added to SyncMode must get
 * its own here, or this doesn't compile.
 */
const TEXTS: Readonly<Record<SyncMode, { readonly hint: string; readonly field: string; readonly dropbox: string }>> = {
  Create: {
    hint: "Conservez votre phrase secrète dans un gestionnaire de mots de passe. Ferrune ne peut pas la récupérer. Un sous-dossier « Vesk Sync » sera créé dans le dossier choisi.",
    field: "Phrase secrète · 12 caractères minimum",
    dropbox: "Créer dans Dropbox",
  },
  Join: {
    hint: "Utilisez votre phrase secrète initiale et sélectionnez le dossier contenant « Vesk Sync ». Les onglets épinglés seront fusionnés. Les profils et préférences en commun reprendront les réglages du dossier.",
    field: "Phrase secrète de synchronisation",
    dropbox: "Rejoindre via Dropbox",
  },
}

/**
 * Busy goes first, so a running sync is named as such whether or not the status is connected yet.
 * A time is shown only when there is one, as the time of day in the user's locale and without a
 * date.
 */
const labelOf = ({ busy, connected, lastSync }: SyncStatus): string => {
  if (busy) return "Synchronisation…"
  if (!connected) return "Synchronisation désactivée"
  return lastSync === null
    ? "Synchronisation active"
    : `Dernière synchronisation à ${new Date(lastSync).toLocaleTimeString()}`
}

const refusal = (text: string) => (
  <small class="refusal" role="alert">
    {text}
  </small>
)

/**
 * The hint about the Dropbox folder shows only before connecting, while it can still be chosen. A
 * problem is shown whether connected or not.
 */
const statusRow = (status: SyncStatus) => (
  <div class="setting">
    <div>
      <span role="status">{labelOf(status)}</span>
      <small>{status.connected ? CONNECTED : OFF}</small>
      {!status.connected && status.dropbox ? <small>Dossier disponible · ~/Dropbox/Ferrune Browser</small> : null}
      {status.problem === null ? null : refusal(status.problem)}
    </div>
  </div>
)

/**
 * The mode is passed apart from the form because the caller has already ruled out null, and TEXTS
 * can't be read with null.
 */
const formRow = (form: SyncForm, mode: SyncMode, send: Send<SyncMessage>) => {
  // Builds both fields. confirm picks the value to show and goes back in the message, so that
  // update knows which one to replace. Only the passphrase gets the name, as Begin moves the focus
  // by it and a second field with that name would make the target unclear.
  const field = (label: string, confirm: boolean) => (
    <TextField
      secret
      {...(!confirm && { name: PASSPHRASE_FIELD })}
      label={label}
      placeholder={label}
      maxLength={MAX_PASSPHRASE_LENGTH}
      value={Redacted.value(confirm ? form.confirmation : form.passphrase)}
      typed={(value) => send({ _tag: "Edited", confirm, value: Redacted.make(value) })}
    />
  )
  // The warning waits until something is typed in the confirmation. When creating with
  // abcdefghijkl and an empty confirmation, hasMismatch is already true and the submit buttons are
  // disabled, but no refusal is shown.
  const differs = hasMismatch(form) && Redacted.value(form.confirmation) !== ""
  return (
    <div class="setting sync-form">
      <small>{TEXTS[mode].hint}</small>
      {field(TEXTS[mode].field, false)}
      {mode === "Create" ? field("Confirmer la phrase secrète", true) : null}
      {differs ? refusal("Les phrases secrètes diffèrent.") : null}
    </div>
  )
}

/**
 * A button as plain data, which lets a test read the offers without drawing them.
 */
type Offer = {
  readonly label: string
  readonly message: SyncMessage
  readonly primary?: boolean
  readonly disabled?: boolean
}

/**
 * The Dropbox button appears only if the status names this same operation, and then it takes the
 * primary look from the folder button. With dropbox at Join, joining gives three offers and
 * creating gives two.
 */
const submitting = (form: SyncForm, operation: SyncMode, { dropbox }: SyncStatus): ReadonlyArray<Offer> => {
  const disabled = isInvalid(form)
  const message = { _tag: "Submit", operation } as const
  const inDropbox = { label: TEXTS[operation].dropbox, message: { ...message, dropbox: true }, primary: true, disabled }
  return [
    ...(dropbox === operation ? [inDropbox] : []),
    { label: "Choisir un dossier…", message, primary: dropbox !== operation, disabled },
    { label: "Annuler", message: { _tag: "Cancel" } },
  ]
}

/**
 * A connected sync comes before an open form, so a form left open can't hide the buttons to sync
 * or disconnect. With neither, the two ways to begin are offered.
 */
export const offersOf = (form: SyncForm, status: SyncStatus): ReadonlyArray<Offer> => {
  const { connected, dropbox } = status
  if (connected)
    return [
      { label: "Synchroniser", message: { _tag: "Submit", operation: "Now" }, primary: true },
      { label: "Déconnecter", message: { _tag: "Submit", operation: "Disconnect" } },
    ]
  if (form.mode !== null) return submitting(form, form.mode, status)
  // The wording and the primary button follow the folder: with dropbox at Join, joining stands
  // out; with Create or nothing, creating does.
  const create = dropbox === "Create" ? "Configurer Dropbox" : "Configurer la synchronisation"
  const join = dropbox === "Join" ? "Rejoindre Dropbox" : "Rejoindre une synchronisation"
  return [
    { label: create, message: { _tag: "Begin", mode: "Create" }, primary: dropbox !== "Join" },
    { label: join, message: { _tag: "Begin", mode: "Join" }, primary: dropbox === "Join" },
  ]
}

export const SyncSettings = component<SyncStatus, SyncForm, SyncMessage>({
  name: "SyncSettings",
  init: () => [EMPTY_FORM],
  update,
  // The form is hidden while the sync is busy or connected, but that alone doesn't clear its
  // state; only a message does.
  view: (form, send, status) => (
    <SettingsGroup title="Synchronisation chiffrée">
      {statusRow(status)}
      {form.mode === null || status.busy || status.connected ? null : formRow(form, form.mode, send)}
      <div class="setting sync-buttons">
        {offersOf(form, status).map(({ label, message, primary = false, disabled = false }) => (
          <Button key={label} primary={primary} disabled={disabled || status.busy} onClick={() => send(message)}>
            {label}
          </Button>
        ))}
      </div>
    </SettingsGroup>
  ),
})
