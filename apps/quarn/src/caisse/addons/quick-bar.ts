/*
 * Draws the bar of shortcuts as a string of markup and publishes it on the window with two helpers
 * for icons and escaping. Each entry becomes a link, and the caller may name the current one and
 * append markup of its own.
 */
import type { TillEnvironment } from "../environment.ts"
import { html, type Markup, trusted } from "../markup/html.ts"
import { icon } from "../markup/icons.ts"
import type { QuickEntry } from "../records/boot.ts"

interface QuickBarOptions {
  /** The entry that stands for the shown page. */
  readonly current?: string
  /** Markup behind the links. */
  readonly end?: string
}

const ICON_SIZE = 17

/**
 * With a count of 3 and the hint "3 à revoir", "Ventes" is announced as "Ventes, 3 à revoir" and
 * gets a badge. A count of 0 drops both, even when a hint is given.
 */
const link = ({ id, href, label, icon: paths, count = 0, alert, hint }: QuickEntry, current?: string): Markup => {
  const counts = Number(count) > 0
  const text = counts && hint ? `${label}, ${hint}` : label
  const on = id === current
  return html`
    <a class="pos-q${on ? " on" : ""}" href="${href}" title="${text}" aria-label="${text}" ${on ? html`aria-current="page"` : null}>
      ${paths ? icon(paths, ICON_SIZE) : null}<span class="ql">${label}</span>
      ${counts ? html`<span class="qn${alert ? " al" : ""}">${count}</span>` : null}
    </a>
  `
}

const quickBar = (entries: ReadonlyArray<QuickEntry>, { current, end }: QuickBarOptions = {}): string =>
  html`
    <nav class="pos-quick" aria-label="Accès rapide">
      <div class="pq-scroll">${entries.map((entry) => link(entry, current))}</div>
      ${end ? html`<div class="pq-end">${trusted(end)}</div>` : null}
    </nav>
  `.text

/** For pages that write attributes in single quotes. */
const escapeAll = (text: unknown): string => html`${String(text ?? "")}`.text.replaceAll("'", "&#39;")

/** Publishes the bar of shortcuts, which the back office's pages draw too. */
export const publishQuickBar = ({ window }: TillEnvironment): void => {
  // Keeps a bar that the page has published already.
  window.qevQuickBar ??= {
    html: quickBar,
    // Callers outside get a string, not a `Markup` object.
    icon: (paths: string, size = ICON_SIZE) => icon(paths, size).text,
    esc: escapeAll,
  }
}

export type QuickBar = { readonly html: typeof quickBar }
