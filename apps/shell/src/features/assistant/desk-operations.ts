/*
 * Turns the calls of a `Desk` into assistant operations that answer with an outcome rather than
 * fail. Promises are wrapped as effects, structured results travel as JSON text in the outcome's
 * value, and a failure becomes a fixed French sentence. Text that a request lacks counts as an
 * empty string before it is checked or passed on.
 */
import { Effect } from "effect"
import { validPort } from "../local-desk/port.ts"
import type { Operations } from "./assistant.ts"
import { asValue, done, type Operation, orElseTell, refused } from "./outcome.ts"

export interface Desk {
  readonly catalogue: () => Promise<unknown>
  readonly launch: (id: string) => Effect.Effect<string, unknown>
  readonly backup: (text: string) => Effect.Effect<boolean, unknown>
  readonly restore: Effect.Effect<string, unknown>
  readonly preview: (port: string) => Effect.Effect<void, unknown>
  readonly localUpdate: Effect.Effect<string, unknown>
  readonly discoverProjects: () => Promise<ReadonlyArray<string>>
  /** Gives the sentence that tells of it. */
  readonly installApplication: (id: string) => Promise<string>
}

const NO_MODULE = "Module indisponible ou intégrité non confirmée."

type DeskOps = "Store" | "Standalone" | "Backup" | "Recover" | "Triple" | "Update" | "Discover" | "Install"

/** What is done on the user's own machine. */
export const deskOperations = (desk: Desk): Pick<Operations, DeskOps> => {
  // The port is checked before the desk is called, so a bad number and a server that doesn't
  // answer are told apart.
  const preview: Operation = ({ text = "" }) =>
    validPort(text)
      ? asValue(Effect.as(desk.preview(text), "Trois aperçus ouverts."), "Serveur local indisponible.")
      : Effect.succeed(refused("Port invalide."))
  return {
    Store: () => asValue(Effect.map(Effect.tryPromise(desk.catalogue), JSON.stringify), NO_MODULE),
    Standalone: ({ text = "" }) => asValue(desk.launch(text), NO_MODULE),
    // A `false` from the desk is no failure: the outcome is still ok, with "Annulé." as its value.
    Backup: ({ text = "" }) =>
      asValue(
        Effect.map(desk.backup(text), (isWritten) => (isWritten ? "Copie enregistrée." : "Annulé.")),
        "Choisissez un nouveau fichier.",
      ),
    Recover: () => asValue(desk.restore, "Fichier illisible."),
    Triple: preview,
    Update: () => asValue(desk.localUpdate, "Vérification indisponible."),
    Discover: () =>
      asValue(Effect.map(Effect.tryPromise(desk.discoverProjects), JSON.stringify), "Détection indisponible."),
    // The sentence becomes the message here, not the value, which is why `asValue` isn't used.
    Install: ({ text = "" }) =>
      Effect.tryPromise(() => desk.installApplication(text)).pipe(
        Effect.map((sentence) => done(sentence)),
        orElseTell("Installation indisponible. Vérifiez la version Linux installée."),
      ),
  }
}
