/*
 * Builds the HTML pages that a local server hands out for a small management app, its sign-in, an
 * article and a list of moods. Each page is wrapped by page, and managementPage picks its content
 * by path from constants filled once at load. SITES ties them together: the key derived from a
 * site's id goes out in the switch links and is looked for again in the path.
 */
import { siteKey } from "../apps/shell/src/features/workspace/site-key.ts"

export const ORGANISATION = "org-boulangerie"

export const SITES = [
  { id: "3f2a9c1e-5b7d-4e88-9a41-0c6d2e7f1b35", name: "Boulangerie du Port", host: "boulangerie.example" },
  { id: "b81d44f0-2c9e-4a67-8f13-6e5a90d7c214", name: "Atelier Lumen", host: "atelier-lumen.example" },
].map((site) => ({ ...site, key: siteKey(site.id) }))

const page = (title: string, body: string): string =>
  `<!doctype html><html lang="fr"><meta charset="utf-8"><title>${title}</title>
<style>body{font:16px/1.5 system-ui;margin:40px auto;max-width:640px}a{display:block}td{padding:4px 12px 4px 0}</style>
<h1>${title}</h1>${body}`

const list = (rows: ReadonlyArray<string>): string =>
  `<table><tbody data-mng-listbody>${rows.map((row) => `<tr class="row mng-tr"><td>${row}</td></tr>`).join("")}</tbody></table>`

/**
 * The entries are written as HTML already, hence the entities in them. An empty name, as at 11:00,
 * makes the inner condition yield an empty string, so that row has no ag-listwho span.
 */
const CALENDAR = [
  ["9:30", "Mme Arnaud", "Devis de mariage"],
  ["11:00", "", "Livraison &amp; factures"],
  ["14:15", "M. Le Goff", "Visite de l&#39;atelier"],
].map(
  ([time, who, what]) =>
    `<p><span class="ag-listtime">${time}</span> <span>${who && `<span class="ag-listwho">${who}</span> `}${what}</span></p>`,
)

const TASKS = `<section data-task-group="today"><h2>Aujourd’hui <span class="tsk-count">3</span></h2></section>`

const INVOICES: Readonly<Record<string, ReadonlyArray<string>>> = {
  OVERDUE: ["F-1041 · Hôtel du Quai"],
  SENT: ["F-1044 · Mairie", "F-1045 · Café des Halles"],
}

const forms = SITES.map(
  ({ id, name, host }) =>
    `<form data-mng-ctx="switch-scope" action="/api/manage/switch" data-mng-ctx-site="${id}" data-mng-ctx-host="${host}" data-mng-ctx-label="${name}"><button>${name}</button></form>`,
).join("")

/** A page of the management app, by its path without the workspace. */
export const managementPage = ({ pathname, searchParams }: URL): string => {
  // Drops the prefix with or without a workspace: "/manage/s/abc/crm/tasks" becomes "/crm/tasks",
  // and a bare "/manage" becomes an empty string, which matches no case below and ends at the list
  // of links.
  const path = pathname.replace(/^\/manage(?:\/s\/[^/]+)?/, "")
  if (path === "/switch") return page("Espaces", forms)
  if (path === "/crm/calendar") return page("Agenda", CALENDAR.join(""))
  if (path === "/crm/tasks") return page("Tâches", TASKS)
  if (path === "/crm/projects") return page("Projets", list(["Vitrine d’hiver"]))
  if (path === "/accounting/invoicing/invoices") {
    // "?status=SENT" shows two invoices; an absent or unknown status falls back to all three,
    // overdue first.
    return page("Factures", list(INVOICES[searchParams.get("status") ?? ""] ?? Object.values(INVOICES).flat()))
  }
  const links = SITES.map(({ key, name }) => `<a href="/api/manage/switch?ws=${key}&next=/manage">${name}</a>`)
  // The switch route redirects to "/manage/s/" plus the key, so the key in the path tells which
  // site was chosen.
  const site = SITES.find(({ key }) => pathname.includes(key))
  // "/chat" within the first site gives the title "Boulangerie du Port · chat"; with an empty path
  // the name stands alone.
  return page(site ? `${site.name}${path && ` · ${path.slice(1)}`}` : "Manage", links.join(""))
}

export const signInPage = (): string => page("Connexion", `<a href="/manage/login?ok">Se connecter</a>`)

export const otherPage = (title: string): string => page(title, "<p>Une page de la maison.</p>")

/** A text that holds what must not leave it unmasked. */
export const articlePage = (): string =>
  page(
    "Le pain de seigle",
    `<main><p>Laissez lever une nuit.</p>
<p>Écrivez à claire@boulangerie.example ou lisez https://boulangerie.example/seigle?cle=1 demain.</p>
<p>Code ${"a1b2".repeat(10)}</p><p data-private>Marge : 62 %</p><p hidden>Brouillon</p>
<form><label>Nom <input name="nom" value="Morvan"></label></form></main>
<script>addEventListener("click", () => console.log("jeton token=abc pour claire@boulangerie.example"))</script>`,
  )

export const moodsPage = (moods: ReadonlyArray<string>, mood: string): string =>
  page(
    "The stand-in services",
    moods.map((it) => `<a href="/stand-in/${it}">${it === mood ? `<b>${it}</b>` : it}</a>`).join(""),
  )
