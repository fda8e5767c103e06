/*
 * Reads the establishment's options from the page's boot record and applies them to the till.
 * Layout settings become attributes on the till's root, or on the document for the theme, while
 * shortcuts become a band that is registered as an add-on. The bar's markup comes from
 * `window.qevQuickBar`, which must be published before this runs, or the shortcuts are left out.
 */
import type { TillElement, TillEnvironment } from "../environment.ts"
import { html } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { BootOptions, BootRecord, QuickEntry } from "../records/boot.ts"
import { whenTillStarts } from "./public-till.ts"
import type { QuickBar } from "./quick-bar.ts"

/** The settings that the style sheet follows, and what each may be. */
const CHOICES: Readonly<Record<string, readonly [attribute: string, ...values: ReadonlyArray<string>]>> = {
  ticketSide: ["data-tl-side", "left", "right"],
  ticketWidth: ["data-tl-width", "narrow", "normal", "wide"],
  catNav: ["data-tl-cats", "top", "side"],
  tiles: ["data-tl-tiles", "compact", "standard", "large"],
  accent: ["data-tl-accent", "brand", "ocean", "forest", "berry", "terracotta", "graphite"],
}

/**
 * A value outside its list sets no attribute: a `ticketWidth` of "huge" leaves `data-tl-width` as
 * it was. Details and photos count as on unless they are exactly false.
 */
const applyLayout = (root: TillElement, page: TillElement, layout: NonNullable<BootOptions["layout"]>): void => {
  for (const [setting, [attribute, ...values]] of Object.entries(CHOICES)) {
    const value = layout[setting]
    if (typeof value === "string" && values.includes(value)) root.setAttribute(attribute, value)
  }
  root.setAttribute("data-tl-details", layout.details === false ? "0" : "1")
  root.setAttribute("data-tl-photos", layout.photos === false ? "0" : "1")
  if (layout.theme === "light" || layout.theme === "dark") page.setAttribute("data-theme", layout.theme)
}

const END = html`
  <button type="button" class="pos-q pos-q-all" data-act="apps" title="Tous les modules" aria-label="Tous les modules">
    ${glyph("grid")}<span class="ql">Tous les modules</span>
  </button>
  <a class="pos-q pos-q-edit" href="/app/pos/disposition#raccourcis" title="Choisir les raccourcis" aria-label="Choisir les raccourcis">${glyph("pen")}</a>
`.text

/**
 * Without an access function on the window every entry shows; with one, just "hidden" removes an
 * entry, so "read" keeps it.
 */
const isVisible = (access: unknown, { href }: QuickEntry): boolean =>
  typeof access !== "function" || access(href) !== "hidden"

const registerShortcuts = ({ window }: TillEnvironment, entries: ReadonlyArray<QuickEntry>): void => {
  const bar = window.qevQuickBar as QuickBar | undefined
  if (entries.length === 0 || bar === undefined) return
  const hooks = {
    // Filters at each call instead of once, and looks the access function up anew, because it may
    // be published after this add-on registers.
    topBand: () =>
      bar.html(
        // Who works at the till may change while it runs.
        entries.filter((entry) => isVisible(window.qevTillAccess, entry)),
        { end: END },
      ),
  }
  whenTillStarts(window, ({ ext }) => ext.register("quick", hooks))
}

const bootOptions = ({ document }: TillEnvironment): BootOptions => {
  try {
    // A missing element gives an empty text, which `JSON.parse` rejects, so it ends in the catch
    // like broken JSON does. A record of null gives empty options.
    const boot: BootRecord | null = JSON.parse(document.getElementById("pos-boot")?.textContent ?? "")
    return boot?.ext ?? {}
  } catch {
    // The till says itself that there is nothing to sell.
    return {}
  }
}

/** Arranges the till as the establishment wants it. */
export const applyLayoutOptions = (environment: TillEnvironment): void => {
  const root = environment.document.getElementById("pos-root")
  if (root === null) return
  const { quick, layout } = bootOptions(environment)
  if (Array.isArray(quick)) registerShortcuts(environment, quick)
  if (layout) applyLayout(root, environment.document.documentElement, layout)
}
