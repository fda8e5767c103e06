/**
 * Sums up the current document as a French text report on indexing, load timings and simple
 * accessibility checks. Counts come from selectors on the document itself, so elements inside
 * shadow roots and frames aren't included. Timings come from the browser's performance entries,
 * and the report is a single string with one line per check.
 */
const count = (selector: string) => document.querySelectorAll(selector).length
const meta = (name: string) => document.querySelector<HTMLMetaElement>(`meta[name="${name}" i]`)?.content ?? ""
const yes = (selector: string, otherwise: string) => (count(selector) > 0 ? "oui" : otherwise)
/**
 * Zero stands for a moment that hasn't been recorded, as `loadEventEnd` is 0 until loading ends. A
 * missing entry takes the default and reads the same.
 */
const duration = (millis = 0) => (millis > 0 ? `${Math.round(millis)} ms` : "indisponible")

/**
 * `labels` covers both a label around the field and one tied to it by `for`. Elements without that
 * property count as having none.
 */
const hasName = (element: Element) =>
  ["aria-label", "aria-labelledby", "title"].some((name) => element.getAttribute(name)?.trim()) ||
  ((element as HTMLInputElement).labels?.length ?? 0) > 0
/**
 * An image names its button only with a filled `alt`; an empty one marks it as decoration.
 */
const isUnnamedButton = (button: HTMLElement) =>
  // biome-ignore lint/performance/useDomNodeTextContent: text that is hidden names nothing
  !hasName(button) && !button.innerText.trim() && !button.querySelector('img[alt]:not([alt=""])')

export const checklist = (): string => {
  const [navigation] = performance.getEntriesByType("navigation") as Array<PerformanceNavigationTiming>
  const paint = performance.getEntriesByName("first-contentful-paint")[0]
  const firstByte = navigation && navigation.responseStart - navigation.startTime

  const language = document.documentElement.lang.trim()
  // Checks the form of the tag, not whether the language exists: "fr-CA" passes, "fr_CA" is
  // reported as "à vérifier".
  const isLanguage = /^[a-z]{2,8}(?:-[a-z\d]{1,8})*$/i.test(language)

  const fields = [...document.querySelectorAll('input:not([type="hidden" i]), textarea, select')]
  const buttons = [...document.querySelectorAll("button")]

  return [
    "Référencement",
    `Titre · ${document.title.trim().length} caractères`,
    `Description · ${meta("description").trim().length} caractères`,
    `H1 · ${count("h1")}   Canonique · ${yes('link[rel~="canonical" i]', "non")}`,
    `Indexation · ${/noindex/i.test(meta("robots")) ? "noindex" : "aucun noindex HTML"}`,
    `Viewport · ${yes('meta[name="viewport" i]', "absent")}`,
    "",
    "Performance · navigation",
    `Premier octet · ${duration(firstByte)}`,
    `Premier contenu · ${duration(paint?.startTime)}`,
    `Chargement · ${duration(navigation?.loadEventEnd)}`,
    `Ressources observées · ${performance.getEntriesByType("resource").length}`,
    "",
    "Accessibilité · contrôles simples",
    `Langue · ${language === "" ? "absente" : isLanguage ? language.slice(0, 40) : "à vérifier"}`,
    `Images sans alt · ${count("img:not([alt])")} / ${count("img")}`,
    `Champs sans libellé · ${fields.filter((field) => !hasName(field)).length}`,
    `Boutons sans nom apparent · ${buttons.filter(isUnnamedButton).length}`,
    `Repère principal · ${yes('main, [role="main" i]', "absent")}`,
  ].join("\n")
}
