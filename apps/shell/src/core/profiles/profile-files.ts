import { join } from "node:path"
import { DEFAULT_PROFILE_ID, type ProfileId } from "@ferrune/protocol"
import { savedLiveFolders, savedPinnedExtensions } from "../storage/saved-profile-files.ts"

export const profileDir = (userData: string, id: ProfileId): string =>
  id === DEFAULT_PROFILE_ID ? userData : join(userData, "profiles", id)

/** Nothing for the default profile, whose extensions lie in the engine's own place. */
export const extensionsPathOf = (userData: string, id: ProfileId): string | undefined =>
  id === DEFAULT_PROFILE_ID ? undefined : join(profileDir(userData, id), "Extensions")

/** Where the engine keeps the extensions of a profile without a folder for them. */
export const defaultExtensionsPath = (userData: string): string => join(userData, "Extensions")

export const privateExtensionsRoot = (userData: string): string => join(userData, "Private Extensions")

export const pinnedExtensionsFile = (dir: string): string => join(dir, savedPinnedExtensions.name)
export const liveFoldersFile = (dir: string): string => join(dir, savedLiveFolders.name)
export const sitePermissionsFile = (dir: string): string => join(dir, "site-permissions.json")
