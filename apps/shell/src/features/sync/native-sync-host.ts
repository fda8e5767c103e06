import { homedir } from "node:os"
import { chooseFolder, KeyStore } from "@ferrune/platform"
import { Layer } from "effect"
import { dropboxFolder } from "./dropbox.ts"
import { refuse } from "./problem.ts"
import { SyncHost } from "./sync-host.ts"

const CREATE = "Créer « Vesk Sync » dans ce dossier"
const JOIN = "Choisir le dossier contenant « Vesk Sync »"

/** Kept, or the system would ask for its password at every exchange once it has locked its keys again. */
let keyStore: KeyStore | undefined

const requireKeyStore = async (): Promise<KeyStore> => {
  keyStore ??= await KeyStore.open("ferrune-browser", "Ferrune Browser")
  return keyStore ?? refuse("Secure storage unavailable")
}

export const syncHostLayer = Layer.succeed(SyncHost, {
  dropbox: () => dropboxFolder(homedir(), process.platform),
  openSettings: process.argv.includes("--configure-ferrune-sync"),
  choose: (create, signal) => chooseFolder(create ? CREATE : JOIN, signal),
  protect: async (text) => (await requireKeyStore()).protect(text),
  unlock: async (bytes) => (await requireKeyStore()).unlock(bytes),
})
