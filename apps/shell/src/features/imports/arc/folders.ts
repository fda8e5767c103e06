import { joinIn, type Places } from "../places.ts"

export const SIDEBAR_FILE = "StorableSidebar.json"
export const FAVICONS = "SidebarItemsFaviconCache"
export const USER_DATA = "User Data"

/** Where Arc may be installed, in the order to look; `packages` are the names of the Windows store's packages. */
export const arcDirectoriesOf = (places: Places, packages: ReadonlyArray<string>): ReadonlyArray<string> => {
  const { platform, home, localAppData } = places
  if (platform === "darwin") return [joinIn(places, home, "Library/Application Support/Arc")]
  if (platform !== "win32") return []
  const ours = packages.filter((name) => name.startsWith("TheBrowserCompany.Arc")).toSorted()
  return [
    ...ours.map((name) => joinIn(places, localAppData, "Packages", name, "LocalCache/Local/Arc")),
    joinIn(places, localAppData, "Arc"),
  ]
}
