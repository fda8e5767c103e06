/*
 * Draws the searchable list of sample mods. It keeps no state: typing sends a message, and the
 * query comes back through the page state to filter the next render. Pressing a row sends one of
 * two messages, depending on whether the shown browser state already holds that mod.
 */
import { glyphIcon, IconButton, TextField } from "@ferrune/interface/kit"
import { activeTabOf, type BrowserState, boostHostOf } from "@ferrune/protocol"
import { type GalleryMod, gallerySearch } from "../../../mods/index.ts"
import type { ExtensionPages } from "./message.ts"
import type { PageProps } from "./pieces.tsx"
import { isInstalled } from "./update.ts"

/**
 * Falls back to an empty string both without an active tab and when its address has no boost host,
 * so a viewed listing is sent with a string in either case.
 */
const siteOf = (shown: BrowserState): string => boostHostOf(activeTabOf(shown)?.url ?? "") ?? ""

/**
 * Clearing sends the same message as typing, with an empty value, so there is one path that
 * changes the query.
 */
const Search = ({ query, send }: Pick<ExtensionPages, "query"> & Pick<PageProps, "send">) => (
  <div class="input cut mod-search">
    {glyphIcon("search")}
    <TextField
      class="typed"
      label="Search Vesk Store"
      placeholder="Search mods"
      value={query}
      typed={(value) => send({ _tag: "SearchedMods", value })}
    />
    {query === "" ? null : (
      <IconButton small icon="close" label="Clear search" onClick={() => send({ _tag: "SearchedMods", value: "" })} />
    )}
  </div>
)

/**
 * An installed mod leads to the Library page instead of its listing, and the label, title and icon
 * follow the same flag so that they agree with what the press does.
 */
const Listing = ({ mod, shown, send }: Omit<PageProps, "pages"> & { readonly mod: GalleryMod }) => {
  const { manifest, glyph, tint, summary } = mod
  const { id, name } = manifest
  const installed = isInstalled(shown, id)
  return (
    <button
      type="button"
      class="setting ink mod-listing"
      aria-label={`${installed ? "Manage" : "View"} ${name}`}
      onClick={() =>
        send(
          installed
            ? { _tag: "ChangedExtensionPage", page: "Library" }
            : { _tag: "ViewedListing", id, site: siteOf(shown) },
        )
      }
    >
      <span class={`tile tile-${tint}`}>{glyphIcon(glyph)}</span>
      <span class="mod-text">
        {name}
        <small>{summary}</small>
      </span>
      <span title={installed ? "Installed" : "Review mod"}>{glyphIcon(installed ? "check" : "plus")}</span>
    </button>
  )
}

/** The samples that come with the browser. */
export const Store = ({ pages: { query }, shown, send }: PageProps) => {
  // The search gets the query untrimmed, while the heading trims it: a query of spaces alone keeps
  // "Made for Vesk" but still shows the clear button.
  const found = gallerySearch(query)
  return (
    <>
      <Search query={query} send={send} />
      <h3 class="mod-heading">
        {query.trim() === "" ? "Made for Vesk" : "Search results"}
        <small class="soft">No Chrome extensions required</small>
      </h3>
      {found.length === 0 ? (
        <output class="soft">No matching mods. Try a site, sidebar or palette search.</output>
      ) : (
        <div class="settings-card">
          {found.map((mod) => (
            <Listing key={mod.manifest.id} mod={mod} shown={shown} send={send} />
          ))}
        </div>
      )}
    </>
  )
}
