import { Context } from "effect"
import type { DropboxFolder } from "./dropbox.ts"

/** Both fail where the system keeps no keys. */
export interface KeyKeeper {
  /** Gives bytes that only this user on this machine can turn back into the text. */
  readonly protect: (text: string) => Promise<Uint8Array>
  readonly unlock: (bytes: Uint8Array) => Promise<string>
}

export interface SyncHost extends KeyKeeper {
  readonly dropbox: () => DropboxFolder | undefined
  /** Whether this start was asked to show where sync is set up. */
  readonly openSettings: boolean
  /** Nothing when the user cancels. */
  readonly choose: (create: boolean, signal: AbortSignal) => Promise<string | undefined>
}

/** How sync reaches the system. Without one, sync is off. */
export const SyncHost = Context.Reference<SyncHost | undefined>("vesk/SyncHost", { defaultValue: () => undefined })
