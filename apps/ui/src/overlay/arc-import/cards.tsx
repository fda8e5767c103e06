/*
 * Draws what a library offers as cards for favorites, spaces, sign-ins and extensions, with a chip
 * for each extension. The cards keep no state: whether one is picked is worked out from what the
 * model says was left out, and a press only sends a message. A card's picked value is true, false
 * or "mixed", or undefined where there is nothing to choose. Kinds that the library lacks are left
 * out together with their headings.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import type { ArcExtension, ArcLibrary, ArcSpace } from "@ferrune/protocol"
import { countLabel } from "../counts.ts"
import { ImportCard, initialOf, type Picked, tileStrip } from "../import-sheet/index.ts"
import type { LayerProps } from "../layer/index.ts"
import { EXTENSION_COLOURS, FAVORITES_COLOURS, SIGN_IN_COLOURS, spaceColors } from "./colours.ts"
import { extensionsToInstall, signInsOf } from "./library.ts"
import type { ArcMessage, Own } from "./update.ts"

type Props = LayerProps<Own, ArcMessage>

const favoritesCard = ({ model, send }: Props, { favorites }: ArcLibrary) => (
  <ImportCard
    colours={FAVORITES_COLOURS}
    swatch={glyphIcon("star")}
    title="Favorites"
    meta={countLabel(favorites.length, "tab", "tabs")}
    picked={!model.leftFavorites}
    press={() => send({ _tag: "ClickedFavorites" })}
  >
    {tileStrip(favorites, 12)}
  </ImportCard>
)

/**
 * Folders are counted by distinct id through the tabs in them, so one without a pinned tab isn't
 * counted. Three pinned tabs, two of them in the same folder, give "3 pinned tabs · 1 folder".
 */
const spaceContents = ({ pinned }: ArcSpace): string => {
  if (pinned.length === 0) return "Nothing pinned"
  const tabs = countLabel(pinned.length, "pinned tab", "pinned tabs")
  const folders = new Set(pinned.flatMap((item) => item.folders.map(({ id }) => id))).size
  return folders === 0 ? tabs : `${tabs} · ${countLabel(folders, "folder", "folders")}`
}

/**
 * An empty space is still listed, but with nothing to pick, in step with arcSelectionOf, which
 * never selects one. The swatch is the space's icon, else the initial of its title, else a dot.
 */
const spaceCard = ({ model, send }: Props, space: ArcSpace) => (
  <ImportCard
    key={space.id}
    colours={spaceColors(space)}
    swatch={space.icon ?? initialOf(space.title) ?? "·"}
    title={space.title}
    meta={spaceContents(space)}
    picked={space.pinned.length === 0 ? undefined : !model.leftSpaces.includes(space.id)}
    press={() => send({ _tag: "ClickedSpace", id: space.id })}
  >
    {tileStrip(space.pinned, 5)}
  </ImportCard>
)

/**
 * Called only when signInsOf finds at least one cookie, so the card needs no empty state.
 */
const signInsCard = ({ model, send }: Props, sites: number) => (
  <ImportCard
    colours={SIGN_IN_COLOURS}
    swatch={glyphIcon("key")}
    title="Sign-ins"
    meta={`Stay signed in to ${countLabel(sites, "site", "sites")}`}
    picked={!model.leftCookies}
    press={() => send({ _tag: "ClickedSignIns" })}
  >
    <small class="locked">{glyphIcon("lock")}Cookies are decrypted on this Mac and never leave it.</small>
  </ImportCard>
)

export const extensionsState = (
  library: ArcLibrary,
  left: ReadonlyArray<string>,
): { readonly picked: Picked | undefined; readonly meta: string } => {
  const missing = extensionsToInstall(library)
  // Counted from the missing extensions and not from the length of the left list, so an id in that
  // list which is installed or unknown changes nothing.
  const picked = missing.filter(({ id }) => !left.includes(id)).length
  // Must come before the next test: with nothing missing, picked is 0 as well, and the card would
  // offer "0 extensions" as a choice.
  if (missing.length === 0) return { picked: undefined, meta: "All already in Ferrune" }
  const all = countLabel(missing.length, "extension", "extensions")
  if (picked === 0 || picked === missing.length) return { picked: picked > 0, meta: `${all} from the Chrome Web Store` }
  const installed = library.extensions.length - missing.length
  // Of three extensions with one installed and one left out, two are missing and one is picked: "1
  // of 2 extensions · 1 already in Ferrune".
  return { picked: "mixed", meta: `${picked} of ${all}${installed > 0 ? ` · ${installed} already in Ferrune` : ""}` }
}

/**
 * An installed extension stays visible as a disabled chip, without a pressed state since it can't
 * be toggled. For tileStrip the extension is put in the shape of a tab, with its icon as the
 * favicon and an empty address.
 */
const extensionChip = ({ model, send }: Props, { id, name, icon, installed }: ArcExtension) => (
  <button
    key={id}
    type="button"
    class="import-chip"
    aria-label={installed ? `${name}, already in Ferrune` : name}
    title={installed ? `${name} is already in Ferrune` : name}
    aria-pressed={installed ? undefined : !model.leftExtensions.includes(id)}
    disabled={installed}
    onClick={() => send({ _tag: "ClickedExtension", id })}
  >
    {tileStrip([{ id, title: name, url: "", favicon: icon }], 1)}
    <span class="label">{name}</span>
    {glyphIcon("check")}
  </button>
)

/**
 * The card toggles all extensions and a chip just one, but both read leftExtensions, so a click on
 * a chip can turn the card to "mixed".
 */
const extensionsCard = (props: Props, library: ArcLibrary) => {
  const { picked, meta } = extensionsState(library, props.model.leftExtensions)
  return (
    <>
      <ImportCard
        colours={EXTENSION_COLOURS}
        swatch={glyphIcon("puzzle")}
        title="Extensions"
        meta={meta}
        picked={picked}
        press={() => props.send({ _tag: "ClickedExtensions" })}
      />
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own */}
      <div class="import-chips" role="group" aria-label="Extensions">
        {library.extensions.map((extension) => extensionChip(props, extension))}
      </div>
    </>
  )
}

/** Everything that the library offers, to be picked or left. */
export const arcCards = (props: Props, library: ArcLibrary) => {
  const signIns = signInsOf(library)
  // Installed extensions count here too, so the card still appears, saying so, when none is left
  // to install.
  const hasExtensions = library.extensions.length > 0
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own
    <div class="import-choices import-cards" role="group" aria-label="What to bring over">
      {library.favorites.length > 0 ? favoritesCard(props, library) : null}
      {library.spaces.length > 0 ? <h3>Spaces</h3> : null}
      {library.spaces.map((space) => spaceCard(props, space))}
      {signIns !== undefined || hasExtensions ? <h3>Also from Arc</h3> : null}
      {signIns === undefined ? null : signInsCard(props, signIns.sites)}
      {hasExtensions ? extensionsCard(props, library) : null}
    </div>
  )
}
