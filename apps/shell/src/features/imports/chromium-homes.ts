/*
 * Lists the folders where the profiles of Chromium browsers are kept on each platform.
 * chromiumHomesOf picks the tables for the platform and joins their relative paths to the matching
 * base folder. It doesn't look at the disk, so a listed folder need not exist.
 */
import type { ChromiumBrowser } from "@ferrune/protocol"
import { joinIn, type Places } from "./places.ts"

/** A browser's folder of profiles. */
export interface ChromiumHome {
  readonly browser: ChromiumBrowser
  readonly folder: string
}

/**
 * Paths are relative to a base that depends on the platform, and the order of a table is the order
 * of the result.
 */
type Homes = ReadonlyArray<readonly [browser: ChromiumBrowser, folder: string]>

const MAC: Homes = [
  ["Chrome", "Google/Chrome"],
  ["Edge", "Microsoft Edge"],
  ["Brave", "BraveSoftware/Brave-Browser"],
  ["Vivaldi", "Vivaldi"],
  ["Chromium", "Chromium"],
]

const WINDOWS: Homes = [
  ["Chrome", "Google/Chrome/User Data"],
  ["Edge", "Microsoft/Edge/User Data"],
  ["Brave", "BraveSoftware/Brave-Browser/User Data"],
  ["Vivaldi", "Vivaldi/User Data"],
  ["Chromium", "Chromium/User Data"],
]

const OTHERS: Homes = [
  ["Chrome", "google-chrome"],
  ["Edge", "microsoft-edge"],
  ["Brave", "BraveSoftware/Brave-Browser"],
  ["Vivaldi", "vivaldi"],
  ["Chromium", "chromium"],
]

/**
 * Flatpak and Snap keep an app's settings in folders of their own, so these paths start at the
 * home folder and not at the configuration folder.
 */
const SANDBOXED: Homes = [
  ["Chrome", ".var/app/com.google.Chrome/config/google-chrome"],
  ["Brave", ".var/app/com.brave.Browser/config/BraveSoftware/Brave-Browser"],
  ["Chromium", "snap/chromium/common/chromium"],
]

export const chromiumHomesOf = (places: Places): ReadonlyArray<ChromiumHome> => {
  const within = (base: string, homes: Homes): ReadonlyArray<ChromiumHome> =>
    homes.map(([browser, folder]) => ({ browser, folder: joinIn(places, base, folder) }))
  switch (places.platform) {
    case "darwin":
      return within(joinIn(places, places.home, "Library/Application Support"), MAC)
    case "win32":
      return within(places.localAppData, WINDOWS)
    default:
      // A browser can appear twice here, once for its ordinary folder and once for a sandboxed
      // one, so the browser alone doesn't identify a home.
      return [...within(places.configHome, OTHERS), ...within(places.home, SANDBOXED)]
  }
}
