/*
 * Turns messages from the extension pages into a new page state and the commands that go with it.
 * Installed mods and extensions are only read from the browser state; changing them is left to the
 * commands. Gallery installs and hand-written manifests meet in one save step, which they reach
 * only when no problem was found. Two further functions adjust the pages when the browser state
 * changes and when the user steps back.
 */
import type { Command } from "@ferrune/interface/runtime"
import {
  type BrowserState,
  extensionIdOf,
  type ModManifest,
  modProblem,
  parseMod,
  type ShellCommand,
  WEB_STORE_URL,
} from "@ferrune/protocol"
import { Result } from "effect"
import { sendCloseOverlay, sendCommand } from "../../../bridge/index.ts"
import { galleryManifestFor } from "../../../mods/index.ts"
import { hasExtension } from "./install-note.ts"
import { sentenceOf } from "./manifest-text.ts"
import type { ExtensionPages, ExtensionsMessage } from "./message.ts"

type Pages = ExtensionPages
/**
 * The second element is left out when a step sends nothing.
 */
type Step = readonly [Pages, ReadonlyArray<Command<never>>?]

/**
 * Limits parse failures only; what modProblem reports is passed on at full length.
 */
const LONGEST_NOTE = 180

/**
 * Serves as the base of each page change as well as the start, so a field added here is also reset
 * by goTo unless it is carried over there.
 */
export const FIRST_PAGE: Pages = {
  page: "Store",
  query: "",
  listing: null,
  site: "",
  draft: null,
  removing: null,
  input: "",
}

/** Keeps mods apart from extensions where either may be removed. */
export const modKey = (id: string): string => `mod:${id}`

/**
 * A null problem guarantees a manifest. With a problem the manifest may still be there: the text
 * was parsed, but modProblem objected to it.
 */
export type Judged =
  | { readonly manifest: ModManifest; readonly problem: null }
  | { readonly manifest: ModManifest | null; readonly problem: string }

/** What a text is worth as a manifest. */
export const judgeManifest = (text: string): Judged => {
  const parsed = parseMod(text)
  if (Result.isFailure(parsed)) {
    return { manifest: null, problem: sentenceOf(parsed.failure.message).slice(0, LONGEST_NOTE) }
  }
  return { manifest: parsed.success, problem: modProblem(parsed.success) }
}

export const isInstalled = ({ mods }: BrowserState, id: string): boolean =>
  mods.some(({ manifest }) => manifest.id === id)

/** Another profile has other additions. A typed extension that is there now has done its work. */
export const followExtensions = (pages: Pages, before: BrowserState, now: BrowserState): Pages => {
  // This comes first because a profile change drops everything, including a half-typed extension
  // and an open draft.
  if (before.activeProfileId !== now.activeProfileId) return FIRST_PAGE
  // Only the change from absent to present empties the field. An id that was already installed
  // before stays in it.
  const typed = extensionIdOf(pages.input)
  return hasExtension(now, typed) && !hasExtension(before, typed) ? { ...pages, input: "" } : pages
}

/** Each press of Escape takes back one thing; null when nothing is left to take back. */
export const stepBackInPages = (pages: Pages): Pages | null => {
  // With a draft, a listing and a query all set, three calls clear them in that order and a fourth
  // returns null.
  if (pages.draft !== null) return { ...pages, draft: null }
  if (pages.listing !== null) return { ...pages, listing: null }
  return pages.query === "" ? null : { ...pages, query: "" }
}

/**
 * Only the typed extension survives a page change; query, listing, site, draft and pending removal
 * go back to their first values.
 */
const goTo = ({ input }: Pages, page: Pages["page"]): Pages => ({ ...FIRST_PAGE, page, input })

/**
 * Moves to the Library in the same step that sends the command, without waiting for its result.
 */
const save = (pages: Pages, manifest: ModManifest, shown: BrowserState): Step => [
  goTo(pages, "Library"),
  [sendCommand({ _tag: "SaveMod", profile: shown.activeProfileId, manifest })],
]

const installListing = (pages: Pages, shown: BrowserState): Step => {
  const manifest = pages.listing === null ? undefined : galleryManifestFor(pages.listing, pages.site)
  // If one condition fails, the state is returned as it was and nothing is sent. The installed
  // check keeps a gallery sample from being saved over a mod with the same id.
  const fits = manifest !== undefined && modProblem(manifest) === null && !isInstalled(shown, manifest.id)
  return fits ? save(pages, manifest, shown) : [pages]
}

const saveDraft = (pages: Pages, shown: BrowserState): Step => {
  // Judged again at the moment of saving, so the result does not depend on what the editor
  // displayed.
  const judged = judgeManifest(pages.draft ?? "")
  return judged.problem === null ? save(pages, judged.manifest, shown) : [pages]
}

export const updateExtensions = (pages: Pages, message: ExtensionsMessage, shown: BrowserState): Step => {
  const profile = shown.activeProfileId
  // Leaves the pages as they are unless given another state; the two removals use that to clear
  // the pending confirmation along with sending.
  const tell = (command: ShellCommand, next = pages): Step => [next, [sendCommand(command)]]
  switch (message._tag) {
    case "ChangedExtensionPage":
      return [goTo(pages, message.page)]
    case "SearchedMods":
      return [{ ...pages, query: message.value }]
    case "ViewedListing":
      return [{ ...pages, listing: message.id, site: message.site, removing: null }]
    case "ChangedModSite":
      return [{ ...pages, site: message.value }]
    case "ClickedInstallListing":
      return installListing(pages, shown)
    case "EditedManifest":
      return [{ ...pages, draft: message.value, removing: null }]
    case "ClickedSaveManifest":
      return saveDraft(pages, shown)
    case "ClickedProvider":
      return tell({ _tag: "UseModProvider", profile, id: message.id, action: message.action })
    case "ToggledSurface": {
      const { id, surface, visible } = message
      return tell({ _tag: "SetModSurface", profile, id, surface, visible })
    }
    case "ToggledMod":
      return tell({ _tag: "SetModEnabled", profile, id: message.id, enabled: message.enabled })
    case "RemovedMod":
      return tell({ _tag: "RemoveMod", profile, id: message.id }, { ...pages, removing: null })
    case "ClickedRemove":
      // Holds a key rather than a bare id, since a mod and an extension could share one; modKey
      // builds the key for mods.
      return [{ ...pages, removing: message.key }]
    case "ClickedKeep":
      return [{ ...pages, removing: null }]
    case "UpdatedExtensionInput":
      return [{ ...pages, input: message.value }]
    case "ClickedInstallTyped": {
      const id = extensionIdOf(pages.input)
      // The field keeps its text after sending. It is emptied by followExtensions once the
      // extension shows up in the browser state.
      return id === null || hasExtension(shown, id) ? [pages] : tell({ _tag: "InstallExtension", id })
    }
    case "ClickedInstallPopular":
      return tell({ _tag: "InstallExtension", id: message.id })
    case "ClickedExtensionPin":
      return tell({ _tag: "ToggleExtensionPinned", id: message.id })
    case "RemovedExtension":
      return tell({ _tag: "UninstallExtension", id: message.id }, { ...pages, removing: null })
    case "ClickedWebStore":
      return [pages, [sendCommand({ _tag: "OpenTab", input: WEB_STORE_URL }), sendCloseOverlay]]
    default:
      // A message tag without a case of its own makes this line fail to compile.
      return message satisfies never
  }
}
