/*
 * Draws the page that stands in for a tab: a search button, pinned shortcuts, the maker's apps,
 * offline pages and a way back to a closed tab. `NewTabPage` makes one `open` function and hands
 * it down, so a click on a link becomes a message to the app's rules, while the palette and the
 * closed tab go straight over the bridge. Outside a private profile, `Rest` is drawn together with
 * the dashboard once `WithWorkspace` can draw, and only a bare header holds the place until then.
 * `OfflinePages` is keyed by the active profile, so it starts afresh when the profile changes.
 */
import { glyphIcon, markIcon, shortcutKeyCaps, systemWindowButtons } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { BrowserState } from "@ferrune/protocol"
import { act, order } from "../../bridge/index.ts"
import { appsPageLink, makerApps, managePins } from "../../workspace/maker-links.ts"
import type { Message } from "../message.ts"
import { OfflinePages } from "../offline-pages/launcher.tsx"
import { WithWorkspace } from "../with-workspace.tsx"

type Opening = { readonly open: (url: string) => void }

/**
 * Pins past this number are dropped without a sign, so the order of `managePins` decides which
 * ones show.
 */
const MOST_PINS = 4

/**
 * The address serves as the key, so two pins must not share one.
 */
const QuickShortcuts = ({ open }: Opening) => (
  <div class="shortcuts">
    {managePins.slice(0, MOST_PINS).map(({ glyph, title, url }) => (
      <button key={url} type="button" class="ink" onClick={() => open(url)}>
        {glyphIcon(glyph)}
        {title}
      </button>
    ))}
  </div>
)

const AppsHeading = ({ open }: Opening) => {
  // May be undefined, in which case the heading stands without its link. Being a local constant,
  // it keeps its narrowed type inside the click handler, where `link.url` needs no second check.
  const link = appsPageLink
  return (
    <header class="line">
      <h2>Applications</h2>
      <span />
      {link === undefined ? null : (
        <button type="button" class="ink link" onClick={() => open(link.url)}>
          {link.title} <span aria-hidden="true">↗</span>
        </button>
      )}
    </header>
  )
}

/**
 * `icon` does three jobs: it is the key, the end of the class name and the name of the picture
 * under `./ferrune/`. It must therefore be unique among the apps and have an SVG file to match.
 */
const Apps = ({ open }: Opening) => (
  <>
    <AppsHeading open={open} />
    <div class="apps">
      {makerApps.map(({ icon, title, detail, url }) => (
        <button
          key={icon}
          type="button"
          class={`ink qx-app-${icon}`}
          title={url}
          aria-label={title}
          onClick={() => open(url)}
        >
          <img src={`./ferrune/${icon}.svg`} alt="" draggable={false} />
          <b>{title}</b>
          <small>{detail}</small>
        </button>
      ))}
    </div>
  </>
)

type Props = { readonly browser: BrowserState; readonly send: Send<Message> }

/** What stands below the day, and would jump if it were there before. */
const Rest = ({ browser, open }: Pick<Props, "browser"> & Opening) => (
  <>
    {makerApps.length > 0 ? <Apps open={open} /> : null}
    <OfflinePages key={browser.activeProfileId} open={open} />
    {browser.closedTabs > 0 ? (
      <footer>
        <button type="button" class="ink link" onClick={() => act("ReopenClosedTab")}>
          {glyphIcon("reopen")}
          Rouvrir l’onglet fermé
          {shortcutKeyCaps("⇧⌘T", systemWindowButtons(browser))}
        </button>
      </footer>
    ) : null}
  </>
)

/** What the window shows while no tab is active. */
export const NewTabPage = ({ browser, send }: Props) => {
  // A private profile skips `WithWorkspace` and its dashboard and gets `Rest` at once. If no
  // profile has the active id, this is false and the workspace is drawn.
  const isPrivate = browser.profiles.some((profile) => profile.id === browser.activeProfileId && profile.private)
  // Shortcuts, apps, the heading's link and offline pages all share this one way out, so they all
  // arrive under the same tag.
  const open = (url: string) => send({ _tag: "ClickedFerruneApp", url })
  return (
    <main class="new-tab-page" lang="fr">
      <h1 class="name">
        {markIcon()}
        <span>
          Ferrune<span class="dot">.</span>
        </span>
      </h1>
      <button
        type="button"
        class="search cut"
        data-typing-opens
        onClick={() => order({ _tag: "OpenPalette", mode: "NewTab" })}
      >
        {glyphIcon("search")}
        <span class="label soft">Rechercher une application ou saisir une adresse</span>
        {shortcutKeyCaps("⌘T", systemWindowButtons(browser))}
      </button>
      {managePins.length > 0 ? <QuickShortcuts open={open} /> : null}
      {isPrivate ? (
        <Rest browser={browser} open={open} />
      ) : (
        <WithWorkspace
          waiting={<header class="line" />}
          draw={({ Dashboard }) => (
            <>
              <Dashboard profile={browser.activeProfileId} scope={browser.workspaceId ?? ""} tabs={browser.tabs} />
              <Rest browser={browser} open={open} />
            </>
          )}
        />
      )}
    </main>
  )
}
