/*
 * Shows one gallery sample before it is added: its description, the site it applies to, what it
 * may do and the commands it brings. The manifest is built again from the sample and the typed
 * site on each render, so the problem, the summary and the text handed to the editor follow the
 * field. A sample can be added only when its manifest has no problem and its id is not installed
 * yet.
 */
import { Button, glyphIcon, TextField } from "@ferrune/interface/kit"
import { modProblem } from "@ferrune/protocol"
import { galleryManifestFor, galleryModOf } from "../../../mods/index.ts"
import { modAccessSummary } from "./access-summary.ts"
import { textOf } from "./manifest-text.ts"
import type { PageProps } from "./pieces.tsx"
import { isInstalled } from "./update.ts"

/** One sample, with the site that it is to change and all that it may do. */
export const ListingDetail = ({ pages: { listing, site }, shown, send }: PageProps) => {
  // The listing is nullable in the page state, so null is turned into an empty id for the lookup.
  const sample = galleryModOf(listing ?? "")
  const manifest = galleryManifestFor(listing ?? "", site)
  // Draws nothing for an id the gallery does not know; past this point both values are present.
  if (sample === undefined || manifest === undefined) return null
  // Null means the manifest is acceptable. Otherwise this text takes the place of the access
  // summary and the output is styled as a refusal.
  const problem = modProblem(manifest)
  const installed = isInstalled(shown, manifest.id)
  // Disables both the add button and the one that opens the manifest in the editor, so neither
  // starts from a refused or already installed sample.
  const isIdle = problem !== null || installed
  const profile = shown.profiles.find(({ id }) => id === shown.activeProfileId)?.name ?? "this profile"
  // Tells scripts from style-only content: it picks the code glyph and adds the note about
  // reloading open pages. The site field has a wider condition and appears for content of either
  // kind.
  const runsScript = manifest.content?.js !== undefined
  return (
    <div class="mod-detail">
      <Button class="quiet" onClick={() => send({ _tag: "ViewedListing", id: null, site: "" })}>
        {glyphIcon("chevron-left")}
        Vesk Store
      </Button>
      <div class="settings-card">
        <div class="setting">
          <span class={`tile large tile-${sample.tint}`}>{glyphIcon(sample.glyph)}</span>
          <span class="mod-text">
            <b>{manifest.name}</b>
            <small>For {profile} · By Vesk</small>
          </span>
          <Button primary disabled={isIdle} onClick={() => send({ _tag: "ClickedInstallListing" })}>
            {installed ? "Installed" : "Add mod"}
          </Button>
        </div>
      </div>
      <p>{sample.detail}</p>
      {manifest.content === undefined ? null : (
        // biome-ignore lint/a11y/noLabelWithoutControl: the text field is the control
        <label>
          Apply to site
          <span class="input cut mod-search">
            {glyphIcon("globe")}
            <TextField
              class="typed"
              label="Site domain"
              placeholder="example.com"
              value={site}
              typed={(value) => send({ _tag: "ChangedModSite", value })}
            />
          </span>
        </label>
      )}
      <p class="mod-access">
        {glyphIcon(runsScript ? "code" : "sliders")}
        <output class={problem === null ? "" : "refusal"}>{problem ?? modAccessSummary(manifest)}</output>
      </p>
      {manifest.commands?.map(({ title }) => (
        <p key={title} class="mod-access">
          {glyphIcon("link")}
          {title}
        </p>
      ))}
      {runsScript ? (
        <p class="soft">
          Page scripts run when a document opens. Reload open pages after disabling to clear their changes.
        </p>
      ) : null}
      <Button disabled={isIdle} onClick={() => send({ _tag: "EditedManifest", value: textOf(manifest) })}>
        {glyphIcon("code")}
        Review or edit manifest
      </Button>
    </div>
  )
}
