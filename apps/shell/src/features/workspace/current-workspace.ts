import { manageOrigin, type ProfileId, scopeFromTab } from "@ferrune/protocol"

interface TabsOfProfile {
  readonly id: ProfileId
  readonly private: boolean
  /** The address of the active tab. */
  readonly shown: string
  /** Of every open tab. */
  readonly all: () => ReadonlyArray<string>
}

/** Remembers for each profile which workspace its management tabs are in, for as long as one of them is. */
export const makeCurrentWorkspace = (origin: string = manageOrigin) => {
  const remembered = new Map<ProfileId, string>()
  return (tabs: TabsOfProfile): string => {
    if (origin === "" || tabs.private) return ""
    const tellsWorkspace = ["/manage", "/api/manage/switch"].some((path) => tabs.shown.startsWith(origin + path))
    if (tellsWorkspace) remembered.set(tabs.id, scopeFromTab(tabs.shown, origin))
    const key = remembered.get(tabs.id) ?? ""
    if (key === "" || tabs.all().some((address) => scopeFromTab(address, origin) === key)) return key
    remembered.delete(tabs.id)
    return ""
  }
}
