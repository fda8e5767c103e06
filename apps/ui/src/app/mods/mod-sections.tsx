/*
 * Draws what mods add to the sidebar, above or below the pinned tabs. `modSections` picks the mods
 * for one side, takes their room on the shared row context and draws each as a provider's single
 * row or as a full section. A section shows either a widget of fixed height or the mod's rows of
 * text. Clicks on its own buttons go to the shell as orders.
 */
import { glyphIcon, IconButton, kitStyle } from "@ferrune/interface/kit"
import { type ModView, modProviderAction, type ProfileId } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { galleryModOf, modWidget } from "../../mods/index.ts"
import { takeRow } from "../tabs/near-rows.tsx"
import type { RowContext } from "../tabs/row-context.ts"

type Position = "abovePins" | "belowPins"
type ModProps = { readonly profile: ProfileId; readonly mod: ModView }

const SECTION = kitStyle({ background: "key", radius: 10, padding: "xs" })
/**
 * In pixels, as are the heights of widgets that are divided by it.
 */
const ROW_PITCH = 34

/**
 * An enabled mod shows unless the sidebar is among its hidden places, and only if its manifest has
 * something for it: a sidebar entry, a sidebar in its `ui`, or a provider.
 */
export const showsInSidebar = ({ enabled, hidden = [], manifest }: ModView): boolean =>
  enabled &&
  !hidden.includes("sidebar") &&
  (manifest.sidebar ?? manifest.ui?.sidebar ?? manifest.provider) !== undefined

const ProviderRow = ({ profile, mod }: ModProps) => {
  // No offer means no row. An offer without an action still shows its title, but the button is
  // disabled.
  const offered = modProviderAction(mod)
  if (offered === undefined) return null
  const { title, action } = offered
  const { id, name } = mod.manifest
  return (
    <button
      type="button"
      class="row ink"
      disabled={action === undefined}
      title={mod.providerVersion === undefined ? title : `${name} extension ${mod.providerVersion}`}
      onClick={() => action && order({ _tag: "UseModProvider", profile, id, action })}
    >
      {glyphIcon("key")}
      <span class="label">{title}</span>
      {glyphIcon("chevron-right")}
    </button>
  )
}

const Refresh = ({ profile, mod: { manifest, status } }: ModProps) => {
  // Only a mod whose sidebar has a source can be refreshed, so others get no button. The spinner
  // takes the button's place while loading, which also prevents a second click.
  const source = manifest.sidebar?.source
  if (source === undefined) return null
  if (status === "Loading") return <span class="spinner" role="status" aria-label="Refreshing" />
  return (
    <IconButton
      small
      icon="reload"
      label={`Refresh ${manifest.name}`}
      title={`Refresh · every ${source.minutes} min`}
      onClick={() => order({ _tag: "RefreshMod", profile, id: manifest.id })}
    />
  )
}

const Header = (props: ModProps) => {
  const { manifest, rows, status } = props.mod
  const sample = galleryModOf(manifest.id)
  // After a failure the earlier rows may still be there: then they are called out of date, and
  // only a mod with none is unavailable.
  return (
    <header>
      {sample && glyphIcon(sample.glyph)}
      <span class="label">{manifest.name}</span>
      {status === "Failed" && <span class="soft">{rows.length > 0 ? "Out of date" : "Unavailable"}</span>}
      <Refresh {...props} />
    </header>
  )
}

const rowsOf = ({ profile, mod }: ModProps) => {
  const { rows, status, manifest } = mod
  // The notice stands in for missing rows only; during a later refresh the old ones stay visible.
  if (status === "Loading" && rows.length === 0) return <p class="soft">Refreshing…</p>
  // Rows have no id and may repeat their text, so their position is the key. Only those with an
  // address become buttons.
  return rows.map(({ text, url }, at) =>
    url === null ? (
      <p key={at} title={text}>
        {text}
      </p>
    ) : (
      <button
        key={at}
        type="button"
        class="ink"
        title={`${text}\n${url}`}
        onClick={() => order({ _tag: "OpenModLink", profile, id: manifest.id, url })}
      >
        {text}
      </button>
    ),
  )
}

/**
 * The height in `ui` wins over the widget's. Without either, the section shows its rows as text.
 */
const heightOf = ({ manifest: { ui, sidebar } }: ModView) => ui?.sidebar?.height ?? sidebar?.widget?.height

const Section = (props: ModProps) => {
  const { profile, mod } = props
  const height = heightOf(mod)
  return (
    <section
      class="mod-section"
      style={SECTION}
      aria-label={mod.manifest.name}
      role={mod.rows.length > 1 ? "list" : undefined}
    >
      <Header {...props} />
      {height === undefined ? rowsOf(props) : modWidget(profile, mod, "sidebar", { height: `${height}px` })}
    </section>
  )
}

/** What mods add to the sidebar on one side of the pinned tabs. */
export const modSections = (
  mods: ReadonlyArray<ModView>,
  position: Position,
  profile: ProfileId,
  context: RowContext,
) =>
  mods
    .filter((mod) => showsInSidebar(mod) && (mod.manifest.sidebar?.position ?? "abovePins") === position)
    .map((mod) => {
      // One row for the header, then the body's height rounded up to whole rows. A widget of 100
      // pixels takes 1 + 3, five rows of text take 1 + 5, and a provider takes just 1. A change to
      // the layout of a section must be followed here.
      const room =
        1 + (mod.manifest.provider ? 0 : Math.ceil((heightOf(mod) ?? mod.rows.length * ROW_PITCH) / ROW_PITCH))
      for (let rows = room; rows > 0; rows--) takeRow(context)
      const Shown = mod.manifest.provider === undefined ? Section : ProviderRow
      // With the profile in the key, a switch of profiles builds the section anew instead of
      // reusing that of the same mod in another profile.
      return <Shown key={`${profile} ${mod.manifest.id}`} profile={profile} mod={mod} />
    })
