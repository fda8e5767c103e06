/*
 * Lists the mods installed in the shown profile, each with a tile, a line of detail, its controls
 * and buttons for the places it appears in. What a row offers depends on the manifest: a mod with
 * a provider gets provider details and actions, others get an access summary and an edit button.
 * Nothing is changed here directly; each control sends a message with the mod's id, and the row
 * follows the next browser state.
 */
import { Button, glyphIcon, Switch } from "@ferrune/interface/kit"
import { hasModSurface, ModSurface, type ModView, modProviderAction } from "@ferrune/protocol"
import { galleryModOf } from "../../../mods/index.ts"
import { modAccessSummary } from "./access-summary.ts"
import { textOf } from "./manifest-text.ts"
import { LetterTile, type PageProps, Removal } from "./pieces.tsx"
import { tileTint } from "./popular.ts"
import { modKey } from "./update.ts"

type ModProps = PageProps & { readonly mod: ModView }

/**
 * The Record type makes a surface without a label a type error.
 */
const SURFACE_LABELS: Readonly<Record<ModSurface, string>> = {
  sidebar: "Sidebar",
  toolbar: "Toolbar",
  razaziVav: "Razazi Vav",
  newTab: "New Tab",
  commands: "Commands",
}

/**
 * A mod whose id is in the gallery takes the sample's glyph and tint; others get a letter, with a
 * tint derived from the id.
 */
const Tile = ({ mod: { manifest } }: Pick<ModProps, "mod">) => {
  const sample = galleryModOf(manifest.id)
  return sample === undefined ? (
    <LetterTile name={manifest.name} tint={tileTint(manifest.id)} />
  ) : (
    <span class={`tile tile-${sample.tint}`}>{glyphIcon(sample.glyph)}</span>
  )
}

/**
 * The compact summary is used because the surface buttons in the same row already name the places.
 */
const detailOf = ({ manifest, providerVersion }: ModView): string => {
  if (manifest.provider === undefined) return modAccessSummary(manifest, true)
  return providerVersion === undefined
    ? "Requires the official browser extension"
    : `Extension ${providerVersion} · Sidebar and palette`
}

/**
 * A missing hidden list means that nothing is hidden. Buttons follow the order of the schema's
 * literals, not that of the manifest, and surfaces the mod lacks are filtered out.
 */
const Surfaces = ({ mod: { manifest, hidden = [] }, send }: ModProps) => (
  <div class="mod-surfaces">
    {ModSurface.literals
      .filter((surface) => hasModSurface(manifest, surface))
      .map((surface) => {
        const label = SURFACE_LABELS[surface]
        // The state stores what is hidden while the message carries what is to be visible: with
        // hidden ["toolbar"], Toolbar is unpressed and a click sends visible true.
        const visible = !hidden.includes(surface)
        return (
          <button
            key={surface}
            type="button"
            class="ink"
            aria-pressed={visible}
            aria-label={`${label} for ${manifest.name}`}
            title={`${visible ? "Hide" : "Show"} ${label}`}
            onClick={() => send({ _tag: "ToggledSurface", id: manifest.id, surface, visible: !visible })}
          >
            {glyphIcon("check")}
            {label}
          </button>
        )
      })}
  </div>
)

/**
 * Offers at most one button. A provider action wins; without one, only a mod that has no provider
 * can be edited, and a provider mod gets nothing.
 */
const Use = ({ mod, send }: ModProps) => {
  const { id, provider } = mod.manifest
  const action = modProviderAction(mod)?.action
  if (action !== undefined) {
    return (
      <Button onClick={() => send({ _tag: "ClickedProvider", id, action })}>
        {action === "Open" ? "Open" : "Install…"}
      </Button>
    )
  }
  // Editing starts from the installed manifest as formatted text, which opens the editor since the
  // draft is no longer null.
  return provider === undefined ? (
    <Button class="quiet" onClick={() => send({ _tag: "EditedManifest", value: textOf(mod.manifest) })}>
      Edit
    </Button>
  ) : null
}

/**
 * While this mod waits for its second removal click, the switch and action are hidden, leaving
 * just Remove and Keep. The comparison and the Removal element must use the same modKey, or the
 * two halves would disagree about which row is asking.
 */
const Controls = (props: ModProps) => {
  const { pages, mod, send } = props
  const { id, name } = mod.manifest
  return (
    <div class="control">
      {pages.removing === modKey(id) ? null : (
        <>
          <Switch
            label={`Enable ${name}`}
            on={mod.enabled}
            change={() => send({ _tag: "ToggledMod", id, enabled: !mod.enabled })}
          />
          <Use {...props} />
        </>
      )}
      <Removal pages={pages} name={name} kind="mod" of={modKey(id)} removed={{ _tag: "RemovedMod", id }} send={send} />
    </div>
  )
}

/** What is installed in the shown profile. */
export const Library = (props: PageProps) => {
  // An empty list points to the store instead. The surface row needs ui or commands in the
  // manifest, so a mod with only a top-level sidebar gets none. The link to Chrome extensions
  // appears only when at least one is installed.
  const { shown, send } = props
  return (
    <>
      <h3>Installed Vesk mods</h3>
      {shown.mods.length === 0 ? (
        <div class="settings-card mod-none">
          {glyphIcon("puzzle")}
          Add a mod to customize this profile.
          <Button onClick={() => send({ _tag: "ChangedExtensionPage", page: "Store" })}>Browse Vesk Store</Button>
        </div>
      ) : (
        <div class="settings-card">
          {shown.mods.map((mod) => (
            <div key={mod.manifest.id} class="setting">
              <Tile mod={mod} />
              <span class="mod-text">
                {mod.manifest.name}
                <small>{detailOf(mod)}</small>
              </span>
              <Controls {...props} mod={mod} />
              {mod.manifest.ui || mod.manifest.commands ? <Surfaces {...props} mod={mod} /> : null}
            </div>
          ))}
        </div>
      )}
      {shown.extensions.length === 0 ? null : (
        <Button class="quiet" onClick={() => send({ _tag: "ChangedExtensionPage", page: "Chrome" })}>
          Chrome extensions · {shown.extensions.length}
          {glyphIcon("chevron-right")}
        </Button>
      )}
    </>
  )
}
