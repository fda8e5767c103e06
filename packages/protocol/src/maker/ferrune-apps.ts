/*
 * Lists the nine apps with their titles and start addresses. The addresses are read from
 * makerAddresses once, when the module loads, so the list doesn't follow a later change of the
 * setting. An app whose address isn't set stays in the list with an empty url, which callers have
 * to check for.
 */
import { Schema } from "effect"
import { makerAddresses } from "./maker-addresses.ts"

/** Saved with the home preferences and in desktop launchers, so they keep their spelling. */
export const AppIconId = Schema.Literals([
  "dashboard",
  "maildesigner",
  "design",
  "catalogue",
  "share",
  "support",
  "pos",
  "outils",
  "docs",
])
export type AppIconId = typeof AppIconId.Type

export interface FerruneApp {
  readonly icon: AppIconId
  readonly title: string
  readonly detail: string
  readonly url: string
}

/**
 * The origin is split off because it needs a path behind it; the addresses left in starts are
 * complete.
 */
const { manageOrigin, ...starts } = makerAddresses
/** Empty in a build without the management app. */
export const managePage = (path: string) => (manageOrigin === "" ? "" : manageOrigin + path)

export const apps: ReadonlyArray<FerruneApp> = [
  { icon: "dashboard", title: "Manage", detail: "Sites et espaces", url: managePage("/manage/sites") },
  {
    icon: "maildesigner",
    title: "Mail Designer",
    detail: "E-mails et newsletters",
    url: managePage("/manage/com/emails/campaigns"),
  },
  { icon: "design", title: "Design", detail: "Créations graphiques", url: starts.design },
  { icon: "catalogue", title: "Catalogue", detail: "Modèles de sites", url: starts.catalogue },
  { icon: "share", title: "Share", detail: "Partage de fichiers", url: starts.share },
  { icon: "support", title: "Support", detail: "Demandes clients", url: starts.support },
  { icon: "pos", title: "Caisse en ligne", detail: "Points de vente", url: starts.pos },
  { icon: "outils", title: "Outils", detail: "Utilitaires en ligne", url: starts.outils },
  { icon: "docs", title: "Docs", detail: "Guides et API", url: starts.docs },
]
