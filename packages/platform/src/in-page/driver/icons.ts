/**
 * Collects the icon links whose media query matches, sorts them by rank, and falls back to the
 * usual address at the site's root when none is declared.
 */
const MAX_ADDRESS = 1_000_000
const MAX_ICONS = 16

/** The best one has the lowest. */
const rank = ({ sizes, type, href }: HTMLLinkElement): number => {
  if (type === "image/svg+xml" || href.endsWith(".svg")) return 0
  const size = Math.max(0, ...[...sizes].map((text) => Number.parseInt(text, 10) || 0))
  // The smallest size from 32 up wins: 32 gives 1.0032, 180 gives 1.018, no size 2, and 16 gives
  // 3.
  return size >= 32 ? 1 + size / 10_000 : size === 0 ? 2 : 3
}

/** The addresses of the document's icons, the best one first. */
export const findIcons = (): ReadonlyArray<string> => {
  const links = [...document.querySelectorAll<HTMLLinkElement>("link[rel~='icon' i]")]
  const usable = links.filter(
    ({ href, media }) => href && href.length < MAX_ADDRESS && matchMedia(media || "all").matches,
  )
  const declared = usable.sort((a, b) => rank(a) - rank(b)).map(({ href }) => href)
  if (declared.length > 0) return declared.slice(0, MAX_ICONS)
  return location.protocol.startsWith("http") ? [new URL("/favicon.ico", location.origin).href] : []
}
