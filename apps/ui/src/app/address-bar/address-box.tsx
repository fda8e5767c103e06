/*
 * Draws the address box for the top bar, the unified bar and the sidebar. `AddressBox` finds the
 * active tab and sets the buttons around `AddressButton`, whose text `Whereabouts` takes from
 * `addressText`. `place` decides both how much of the address shows and which buttons stand beside
 * it. Nothing is stored here: clicks leave through `send`, and what they change comes back with
 * the model.
 */
import { activeTab, glyphIcon, IconButton, ownerDirection, sparkBurst } from "@ferrune/interface/kit"
import { named } from "@ferrune/interface/runtime"
import { type AddressBarPlace, hasOverlay, paletteModeOf } from "@ferrune/protocol"
import { classList } from "../class-list.ts"
import type { RegionProps } from "../rules.ts"
import { addressText } from "./address-text.ts"
import { ReloadButton } from "./navigation.tsx"
import { Toolbar } from "./toolbar.tsx"

type BoxProps = RegionProps & { readonly place: AddressBarPlace }

const NotSecure = () => (
  <span class="not-secure" title="Its certificate is not trusted, and you chose to visit it anyway">
    {glyphIcon("unlocked")}
    <span>Not Secure</span>
  </span>
)

const Whereabouts = ({ model: { browser }, place }: Omit<BoxProps, "send">) => {
  const tab = activeTab(browser)
  // Without a tab, "about:blank" stands in. Its host is empty, so a missing tab and a blank page
  // both end in the prompt below.
  const { host, title, path } = addressText(tab ?? { url: "about:blank", title: "" }, place)
  if (host === "")
    return (
      <span class="path" lang="fr">
        Rechercher ou saisir une adresse…
      </span>
    )
  // `bdi` isolates the host and the title, so a title written from right to left can't reorder its
  // neighbours. The host reads from left to right whatever the direction of the span around it.
  return (
    <>
      {tab?.certificateError ? <NotSecure /> : null}
      <span class="host" dir={ownerDirection(tab?.url ?? "")}>
        <bdi dir="ltr">{host}</bdi>
      </span>
      {title === "" ? null : (
        <span class="page-title">
          {" / "}
          <bdi>{title}</bdi>
        </span>
      )}
      {path === "" ? null : (
        <span class="path" dir="ltr">
          {path}
        </span>
      )}
    </>
  )
}

/** Nothing is typed here: the button opens the command bar. */
const AddressButton = ({ model, send, place }: BoxProps) => {
  // The `aria-label` replaces the button's content for screen readers, so the "Not Secure" mark
  // inside would go unheard. The description says it instead.
  const tab = activeTab(model.browser)
  return (
    <button
      type="button"
      class="go"
      title={tab?.url}
      aria-label="Search or enter URL"
      aria-description={tab?.certificateError ? `Not Secure, ${tab.url}` : undefined}
      onClick={() => send({ _tag: "ClickedAddress" })}
    >
      <Whereabouts model={model} place={place} />
    </button>
  )
}

const CopyLinkButton = ({ model: { copiedLink }, send }: RegionProps) => (
  <IconButton
    icon={copiedLink ? "check" : "link"}
    label="Copy Link"
    class={classList({ copied: copiedLink }, "on-hover")}
    onClick={() => send({ _tag: "ClickedCopyLink" })}
  >
    {copiedLink ? sparkBurst() : null}
  </IconButton>
)

/**
 * `update.ts` measures this button by the name "App.siteControls" to place the dialog, so the two
 * names must stay equal.
 */
const SiteControlsButton = ({ model: { browser }, send }: RegionProps) => {
  const open = hasOverlay(browser ?? undefined, "SiteControls")
  return (
    <IconButton
      icon="sliders"
      label="Site Controls"
      class={classList({ open }, "on-hover")}
      aria-haspopup="dialog"
      aria-expanded={open}
      {...named("App.siteControls")}
      onClick={() => send({ _tag: "ClickedSiteControls" })}
    />
  )
}

export const AddressBox = ({ model, send, place }: BoxProps) => {
  const tab = activeTab(model.browser)
  // `open` also holds while the copied link is being confirmed, not just while Site Controls is
  // up.
  const marks = {
    editing: paletteModeOf(model.browser ?? undefined) === "CurrentTab",
    loading: tab?.loading === true,
    open: model.copiedLink || hasOverlay(model.browser ?? undefined, "SiteControls"),
  }
  // Made ahead of the layout because its side depends on `place`: before the address in the
  // unified bar, after it elsewhere.
  const siteControls = tab === null ? null : <SiteControlsButton model={model} send={send} />
  return (
    <div class={classList(marks, "address", place === "TopBar" ? "ink" : "cut")}>
      {place === "Unified" ? siteControls : null}
      <AddressButton model={model} send={send} place={place} />
      {place === "Sidebar" ? <Toolbar model={model} /> : null}
      {tab === null ? null : <CopyLinkButton model={model} send={send} />}
      {place === "Unified" ? <ReloadButton model={model} send={send} /> : siteControls}
      {place === "TopBar" ? null : <span class="shine" aria-hidden="true" />}
    </div>
  )
}
