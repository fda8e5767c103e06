import { join } from "node:path"
import { makeBrowserStore } from "@ferrune/browser-state"
import type { SessionOptions } from "@ferrune/engine"
import type { ProfileId } from "@ferrune/protocol"
import { Effect, Scope } from "effect"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { loadSaved, type SavedFile } from "../storage/saved-file.ts"
import {
  restoredLiveFolder,
  savedDecisions,
  savedLiveFolders,
  savedPinnedExtensions,
} from "../storage/saved-profile-files.ts"
import { savedHistory } from "../storage/saved-tabs.ts"
import { followExtensions } from "./extension-events.ts"
import { forgetPasswords } from "./forget-passwords.ts"
import {
  defaultExtensionsPath,
  extensionsPathOf,
  pinnedExtensionsFile,
  privateExtensionsRoot,
  profileDir,
} from "./profile-files.ts"
import type { SavedProfileState } from "./profile-record.ts"
import { profileRecord } from "./profile-record.ts"
import type { ProfileMeta } from "./saved-profiles.ts"
import { sessionHandlers } from "./session-handlers.ts"

/** The extensions that every public profile installs. */
const PREINSTALL = (process.env.VESK_EXTENSIONS ?? "").split(",").filter(Boolean)

const sessionOptions = (userData: string, profile: ProfileId, lender: ProfileRecord | undefined): SessionOptions =>
  lender === undefined
    ? { profile, storage: "Persistent", extensionsPath: extensionsPathOf(userData, profile), preinstall: PREINSTALL }
    : {
        profile,
        storage: "Memory",
        extensionsPath: join(privateExtensionsRoot(userData), profile),
        borrowedExtensionsPath: extensionsPathOf(userData, lender.id) ?? defaultExtensionsPath(userData),
        preinstall: [],
      }

export interface StartedProfile {
  readonly owner: ProfileRecord
  /** Finishes the profile once its session is ready. The caller runs it. */
  readonly ready: Effect.Effect<void>
}

export const makeProfileMaking = (browser: Cores) => {
  const { storage, userData } = browser

  /** Settles what stands beside the address bar, which takes the installed extensions. */
  const finish = Effect.fnUntraced(function* (
    owner: ProfileRecord,
    chosen: SavedProfileState["pinned"],
    lender: ProfileRecord | undefined,
  ) {
    yield* owner.session.ready
    if (lender !== undefined) owner.pinned = new Set([...lender.pinned, ...owner.pinned])
    else if (chosen === undefined) {
      owner.pinned = new Set(owner.session.extensions.list().map(({ id }) => id))
      yield* storage.save(pinnedExtensionsFile(owner.dir), savedPinnedExtensions.write(owner.pinned))
    }
    browser.window.publish()
  })

  const make = Effect.fn("Browser.makeProfile")(function* (
    meta: ProfileMeta,
    saved: SavedProfileState,
    isPrivate = false,
  ): Effect.fn.Return<StartedProfile> {
    const lender = isPrivate ? browser.profiles.publicProfile() : undefined
    const scope = yield* Scope.fork(browser.scope)
    const session = yield* Scope.provide(
      browser.engine.createSession(
        sessionOptions(userData, meta.id, lender),
        sessionHandlers(browser, () => owner),
      ),
      scope,
    )
    const store = makeBrowserStore((change) => {
      browser.persistence.changed(owner, change)
      browser.window.publish()
    })
    const dir = profileDir(userData, meta.id)
    const owner: ProfileRecord = profileRecord(store, meta, saved, { private: isPrivate, dir, session, scope })
    yield* browser.persistence.register(owner)
    yield* followExtensions(browser, owner)
    yield* browser.features.startProfile(owner)
    // The private profile stays last.
    browser.profiles.all = [...browser.profiles.all, owner].toSorted((a, b) => Number(a.private) - Number(b.private))
    return { owner, ready: finish(owner, saved.pinned, lender) }
  })

  /** Builds a profile from its files. */
  const start = Effect.fn("Browser.startProfile")(function* (meta: ProfileMeta): Effect.fn.Return<StartedProfile> {
    const dir = profileDir(userData, meta.id)
    const load = <Value>(file: SavedFile<Value, never>) => loadSaved(storage, dir, file)
    yield* storage.makeDirectory(dir)
    yield* forgetPasswords(storage, dir)
    yield* browser.archives.open(meta.id, dir)
    const liveFolders = yield* load(savedLiveFolders)
    return yield* make(meta, {
      liveFolders: liveFolders.map((folder) => restoredLiveFolder(meta.id, folder)),
      pinned: yield* load(savedPinnedExtensions),
      decisions: yield* load(savedDecisions),
      history: yield* load(savedHistory),
    })
  })

  return { make, start }
}
