import { join } from "node:path"
import type { ContextMenuRequest, ExtensionProvider, MenuItem } from "@ferrune/engine"
import {
  type BrowserState,
  type ModUiCommand,
  type ModView,
  modCommand,
  type Overlay,
  type ProfileId,
} from "@ferrune/protocol"
import { Effect, Scope } from "effect"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { loadSaved } from "../../core/storage/saved-file.ts"
import type { Storage } from "../../core/storage/storage.ts"
import { readFeed } from "./feed.ts"
import { type ModHost, makeModHost } from "./mod-host.ts"
import { type ModWindowsOptions, makeModWindows } from "./mod-windows.ts"
import { providerTarget, withProviderState } from "./provider.ts"
import { savedMods } from "./saved-mods.ts"

interface ModsOptions extends ModWindowsOptions {
  readonly storage: Pick<Storage["Service"], "load" | "save" | "saveNow">
  readonly publish: () => void
  readonly shownProfile: () => ProfileRecord
  readonly overlay: () => Overlay | null
  readonly openOverlay: (overlay: Overlay) => void
  readonly closeOverlay: () => void
  readonly openTab: (url: string) => void
  readonly useExtension: (extension: ExtensionProvider, action: "Install" | "Open") => void
  /** A profile's mods do something else to pages now. */
  readonly changedPages: (profile: ProfileRecord) => void
}

type Palette = Extract<Overlay, { readonly _tag: "Palette" }>

/** Additions to the browser that people write down as a manifest: rows, frames of their own, commands, and changes to sites. */
export const makeMods = (options: ModsOptions) => {
  const { storage, shownProfile } = options
  const hosts = new Map<ProfileRecord, ModHost>()
  const windows = makeModWindows(options, (profile) => hosts.get(profile))

  const publish = () => {
    windows.settle()
    options.publish()
  }

  const viewsOf = (profile: ProfileRecord): ReadonlyArray<ModView> => hosts.get(profile)?.views() ?? []

  const startProfile = Effect.fnUntraced(function* (profile: ProfileRecord) {
    if (profile.private) return
    const file = join(profile.dir, savedMods.name)
    const host = yield* makeModHost({
      initial: yield* loadSaved(storage, profile.dir, savedMods),
      storage: { save: (text) => storage.save(file, text), saveNow: (text) => storage.saveNow(file, text) },
      read: readFeed,
      publish,
      changed: () => options.changedPages(profile),
    }).pipe(Scope.provide(profile.scope))
    hosts.set(profile, host)
    yield* Scope.addFinalizer(
      profile.scope,
      Effect.sync(() => {
        hosts.delete(profile)
        windows.settle()
      }),
    )
  })

  /** Only what concerns the profile on screen, and no private one, may change its mods. */
  const inShown =
    <Command extends { readonly profile: ProfileId }>(act: (host: ModHost, command: Command) => void) =>
    (command: Command) => {
      const profile = shownProfile()
      const host = hosts.get(profile)
      if (host !== undefined && profile.id === command.profile) act(host, command)
    }

  const shownPalette = (): Palette | undefined => {
    const overlay = options.overlay()
    return overlay?._tag === "Palette" ? overlay : undefined
  }

  const ownerOf = (id: ProfileId) => [...hosts.keys()].find((profile) => profile.id === id)

  const detach = (owner: ProfileRecord, id: string, command: ModUiCommand) => {
    const shown = owner === shownProfile() ? shownPalette()?.mod : undefined
    if (shown?.id === id && shown.command === command.id) options.closeOverlay()
    windows.popOut(owner, id, command)
  }

  return {
    commands: {
      SaveMod: inShown((host, { manifest }) => host.save(manifest)),
      SetModEnabled: inShown((host, { id, enabled }) => host.enable(id, enabled)),
      RemoveMod: inShown((host, { id }) => host.remove(id)),
      SetModSurface: inShown((host, { id, surface, visible }) => host.show(id, surface, visible)),
      RefreshMod: inShown((host, { id }) => host.refresh(id)),
      SetModState: ({ profile, id, instance, value }) => {
        const owner = ownerOf(profile)
        if (owner) hosts.get(owner)?.share(id, instance, value)
      },
      OpenModLink: inShown((host, { id, url }) => {
        const mod = host.find(id)
        if (mod?.enabled && mod.rows.some((row) => row.url === url)) options.openTab(url)
      }),
      OpenModCommand: ({ profile, id, command, detach: inWindow }) => {
        const owner = ownerOf(profile)
        const found = owner && modCommand(hosts.get(owner)?.find(id), command)
        if (owner === undefined || found === undefined) return
        if (inWindow) return detach(owner, id, found)
        const mode = shownPalette()?.mode ?? "NewTab"
        if (owner === shownProfile() && mode !== "Split")
          options.openOverlay({ _tag: "Palette", mode, mod: { id, command } })
      },
      BackModCommand: () => {
        const palette = shownPalette()
        if (palette?.mod) options.openOverlay({ _tag: "Palette", mode: palette.mode })
      },
      UseModProvider: inShown((host, { id, action }) => {
        const target = providerTarget(host.find(id), action, shownProfile().session.extensions)
        if (target !== undefined) options.useExtension(target, action)
      }),
    },

    profileState: (profile: ProfileRecord): Partial<BrowserState> => ({
      mods: withProviderState(viewsOf(profile), profile.session.extensions, profile.extensionInstall),
    }),
    startProfile,
    documents: windows.documents,
    saveNow: () => {
      for (const host of hosts.values()) host.saveNow()
    },

    pageMenu: (owner: ProfileRecord, request: ContextMenuRequest): ReadonlyArray<MenuItem> => {
      const isThere = {
        page: true,
        link: request.linkUrl !== "",
        selection: request.selection !== "",
        image: request.image,
      }
      const items = viewsOf(owner).flatMap(({ manifest, instance }) =>
        (manifest.ui?.commands ?? []).flatMap((command) => {
          const stillThere = () => {
            const mod = hosts.get(owner)?.find(manifest.id)
            return mod?.instance === instance ? modCommand(mod, command.id) : undefined
          }
          if (command.contextMenu === undefined || !isThere[command.contextMenu] || !stillThere()) return []
          const run = () => {
            if (stillThere()) windows.popOut(owner, manifest.id, command)
          }
          return [{ _tag: "Action", label: `${manifest.name} · ${command.title}`, run } as const]
        }),
      )
      return items.length === 0 ? [] : [{ _tag: "Submenu", label: "Vesk mods", items }]
    },

    viewsOf,
    hostOf: (profile: ProfileRecord) => hosts.get(profile),
  } satisfies Feature & Record<string, unknown>
}
