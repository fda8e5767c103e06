/*
 * Keeps the form for creating or joining an encrypted sync, and turns a submit into a request to
 * the shell. Begin opens the form, Edited fills it, and both Cancel and Submit empty it. The
 * passphrase stays wrapped in Redacted within the model and the command, so that printing either
 * doesn't show it.
 */
import { command, focusElement, type Next } from "@ferrune/interface/runtime"
import { type SyncRequest, usablePassphrase } from "@ferrune/protocol"
import { Redacted } from "effect"
import { ShellBridge } from "../../bridge/index.ts"

/**
 * Shared by the field and by update, which moves the focus there on Begin.
 */
export const PASSPHRASE_FIELD = "SyncSettings.passphrase"

type SyncOperation = SyncRequest["_tag"]
export type SyncMode = "Create" | "Join"
type Secret = Redacted.Redacted<string>

/**
 * A null mode means that no form is open.
 */
export type SyncForm = { readonly mode: SyncMode | null; readonly passphrase: Secret; readonly confirmation: Secret }

export type SyncMessage =
  | { readonly _tag: "Begin"; readonly mode: SyncMode }
  | { readonly _tag: "Edited"; readonly confirm: boolean; readonly value: Secret }
  | { readonly _tag: "Cancel" }
  | { readonly _tag: "Submit"; readonly operation: SyncOperation; readonly dropbox?: boolean }

export const EMPTY_FORM: SyncForm = { mode: null, passphrase: Redacted.make(""), confirmation: Redacted.make("") }

/**
 * Join has no confirmation field, so its confirmation stays empty and must not count as a
 * difference.
 */
export const hasMismatch = ({ mode, passphrase, confirmation }: SyncForm): boolean =>
  mode === "Create" && Redacted.value(passphrase) !== Redacted.value(confirmation)

export const isInvalid = (form: SyncForm): boolean =>
  !usablePassphrase(Redacted.value(form.passphrase)) || hasMismatch(form)

type Sending = { readonly operation: SyncOperation; readonly passphrase: Secret; readonly dropbox: boolean }

/**
 * Now and Disconnect carry no passphrase. A false dropbox spreads to nothing, so the key is absent
 * from the request instead of being false.
 */
const requestOf = ({ operation, passphrase, dropbox }: Sending): SyncRequest =>
  operation === "Now" || operation === "Disconnect"
    ? { _tag: operation }
    : { _tag: operation, passphrase: Redacted.value(passphrase), ...(dropbox && { dropbox }) }

const SendSync = command("settings/SendSync", { run: (sending: Sending) => ShellBridge.sync(requestOf(sending)) })

export const update = (form: SyncForm, message: SyncMessage): Next<SyncForm, SyncMessage> => {
  switch (message._tag) {
    case "Begin":
      return [{ ...EMPTY_FORM, mode: message.mode }, [focusElement(PASSPHRASE_FIELD)]]
    case "Edited":
      return [{ ...form, [message.confirm ? "confirmation" : "passphrase"]: message.value }]
    case "Cancel":
      return [EMPTY_FORM]
    case "Submit": {
      // The command takes the passphrase from the old form while the new model is already empty,
      // so the secret doesn't stay in the model while the sync runs.
      const { operation, dropbox = false } = message
      return [EMPTY_FORM, [SendSync({ operation, passphrase: form.passphrase, dropbox })]]
    }
    // A message added without a case of its own fails to compile here.
    default:
      return message satisfies never
  }
}
