/*
 * Keeps each extension's side panel settings and turns api calls and toolbar clicks into requests
 * to show, change or close the panel. Settings live in one map, read through `settingsOf` and
 * written through `change`, which saves the whole map each time. `shownUrl` decides whether there
 * is anything to show: the panel must be enabled and have a path within the extension's origin.
 * The api is handed out only in its guarded form, which checks the permission first.
 */
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { ApiFunctions } from "./api.ts"

export interface PanelSettings {
  readonly path?: string
  readonly enabled: boolean
  readonly openOnActionClick?: boolean
}

export type SidePanelRequest =
  | { readonly _tag: "Open" | "Toggle" | "Navigate"; readonly extension: string; readonly url: string }
  | { readonly _tag: "Close"; readonly extension: string }

export interface SidePanelOptions {
  readonly saved: ReadonlyMap<string, PanelSettings>
  readonly save: (settings: ReadonlyMap<string, PanelSettings>) => void
  readonly request: (request: SidePanelRequest) => void
}

/** A path that leads to another origin gives nothing. */
const panelUrl = ({ origin }: Pick<LoadedExtension, "origin">, path: string): string | undefined => {
  const url = URL.parse(path, `${origin}/`)?.href
  // The slash matters: without it an origin that merely begins with the same letters would pass.
  // `panel.html` resolves below the origin and is kept, while `//other/panel.html` changes the
  // host and gives undefined.
  return url?.startsWith(`${origin}/`) ? url : undefined
}

export const makeSidePanels = ({ saved, save, request }: SidePanelOptions) => {
  // A copy, so that changes leave the `saved` map as it was given.
  const all = new Map(saved)
  const settingsOf = ({ id }: LoadedExtension): PanelSettings => all.get(id) ?? { enabled: true }
  const change = ({ id }: LoadedExtension, settings: PanelSettings) => {
    all.set(id, settings)
    save(all)
  }
  const pathOf = (extension: LoadedExtension) =>
    settingsOf(extension).path ?? extension.manifest.side_panel?.default_path
  const shownUrl = (extension: LoadedExtension) => {
    const path = pathOf(extension)
    return settingsOf(extension).enabled && path !== undefined ? panelUrl(extension, path) : undefined
  }

  const api: ApiFunctions = {
    "sidePanel.setPanelBehavior": ({ extension }, behavior: { openPanelOnActionClick?: boolean }) => {
      const { openPanelOnActionClick: openOnActionClick } = behavior
      if (openOnActionClick !== undefined) change(extension, { ...settingsOf(extension), openOnActionClick })
    },
    "sidePanel.getPanelBehavior": ({ extension }) => ({
      openPanelOnActionClick: settingsOf(extension).openOnActionClick ?? false,
    }),
    "sidePanel.setOptions": ({ extension }, options: { tabId?: number; path?: string; enabled?: boolean }) => {
      if (options.tabId !== undefined) return
      // Read before the change, since the comparison below needs the path as it was.
      const before = pathOf(extension)
      const path = options.path ?? settingsOf(extension).path
      if (options.path && panelUrl(extension, options.path) === undefined)
        throw new Error(`Invalid side panel path: ${options.path}`)
      const enabled = options.enabled ?? settingsOf(extension).enabled
      // Only what was given changes: `{ enabled: false }` keeps the earlier path. Where there was
      // none, none is stored, which leaves the manifest's default in force.
      change(extension, { ...settingsOf(extension), enabled, ...(path === undefined ? {} : { path }) })
      const url = shownUrl(extension)
      // Nothing to show closes the panel. A new path navigates, while switching the panel back on
      // with the same path asks for nothing.
      if (url === undefined) request({ _tag: "Close", extension: extension.id })
      else if (pathOf(extension) !== before) request({ _tag: "Navigate", extension: extension.id, url })
    },
    "sidePanel.getOptions": ({ extension }) => {
      const path = pathOf(extension)
      return { ...(path === undefined ? {} : { path }), enabled: settingsOf(extension).enabled }
    },
    "sidePanel.open": ({ extension }, { windowId, tabId }: { windowId?: number; tabId?: number }) => {
      if (windowId === undefined && tabId === undefined) throw new Error("sidePanel.open needs a windowId or a tabId")
      const url = shownUrl(extension)
      if (url === undefined) throw new Error(`No active side panel for ${extension.id}`)
      request({ _tag: "Open", extension: extension.id, url })
    },
    "sidePanel.close": ({ extension }) => request({ _tag: "Close", extension: extension.id }),
    "sidePanel.getLayout": () => ({ side: "right" }),
  }
  const guarded = Object.fromEntries(
    Object.entries(api).map(([name, run]) => [
      name,
      (caller: Parameters<typeof run>[0], ...args: Array<never>) => {
        if (!caller.extension.has("sidePanel")) throw new Error(`${caller.extension.id} lacks the sidePanel permission`)
        return run(caller, ...args)
      },
    ]),
  )

  /** A click on the extension's toolbar button. True when it was meant for the panel. */
  const clicked = (extension: LoadedExtension, isListening: boolean): boolean => {
    const url = extension.has("sidePanel") ? shownUrl(extension) : undefined
    // Where the extension never set the behaviour, the panel opens only if nobody listens for the
    // click: unset with `isListening` true gives false.
    const opens = settingsOf(extension).openOnActionClick ?? !isListening
    if (!opens || url === undefined) return false
    request({ _tag: "Toggle", extension: extension.id, url })
    return true
  }

  return { api: guarded, clicked }
}
