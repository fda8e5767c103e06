/*
 * Chooses which view of the extensions section to draw. A private profile gets the Chrome page at
 * once; otherwise an open draft comes first, then an open listing, then the page picked in the
 * switcher. The choice rests entirely on the page state and the browser state, so views change by
 * sending messages.
 */
import { Button, glyphIcon, SegmentedChoice } from "@ferrune/interface/kit"
import { privateOnScreen } from "@ferrune/protocol"
import { ChromeExtensions } from "./chrome.tsx"
import { ManifestEditor } from "./editor.tsx"
import { Library } from "./library.tsx"
import { ListingDetail } from "./listing.tsx"
import type { ExtensionsMessage } from "./message.ts"
import type { PageProps } from "./pieces.tsx"
import { Store } from "./store.tsx"

/**
 * The custom mod button sends an empty text, not null, because null is what keeps the editor
 * closed.
 */
const Switcher = ({ pages: { page }, shown, send }: PageProps) => (
  <div class="mod-pages">
    <SegmentedChoice
      label="Extension source"
      options={[
        { value: "Store", label: "Vesk Store", glyph: "puzzle" },
        { value: "Library", label: `Installed · ${shown.mods.length}` },
        { value: "Chrome", label: "Chrome" },
      ]}
      current={page}
      message={(page): ExtensionsMessage => ({ _tag: "ChangedExtensionPage", page })}
      send={send}
    />
    {page === "Chrome" ? null : (
      <Button onClick={() => send({ _tag: "EditedManifest", value: "" })}>
        {glyphIcon("code")}
        Custom mod
      </Button>
    )}
  </div>
)

/**
 * The keys have to match the page names in the page state, as they are looked up directly.
 */
const PAGES = { Store, Library, Chrome: ChromeExtensions }

/** The mods and extensions of the shown profile: where they come from, what is installed, and the manifest editor. */
export const ExtensionsSection = (props: PageProps) => {
  const { pages, shown } = props
  // A private profile has no mods.
  if (privateOnScreen(shown)) return <ChromeExtensions {...props} />
  // Compared with null because an empty draft is still an open editor. It is tested before the
  // listing, so the editor covers a listing that is set at the same time.
  if (pages.draft !== null) return <ManifestEditor {...props} />
  if (pages.listing !== null) return <ListingDetail {...props} />
  const Page = PAGES[pages.page]
  return (
    <>
      <Switcher {...props} />
      <Page {...props} />
    </>
  )
}
