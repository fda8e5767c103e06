/*
 * Gathers what lies under a mouse event into one flat record, working from the event's composed
 * path, so that elements inside open shadow trees count too. The innermost element alone decides
 * picture, media and selection, while a link or an editable place may be any element around it.
 * Addresses that are too long become empty, since a cut one would lead elsewhere; selected text is
 * merely cut.
 */
import type { MenuTarget } from "./page-channels.ts"
import { isTextField } from "./text-field.ts"

const MAX_TEXT = 100_000
const MAX_ADDRESS = 2_000_000
const address = (url: string | undefined | null): string => (url && url.length < MAX_ADDRESS ? url : "")

const linkOf = (element: Element): string | undefined => {
  if (element instanceof HTMLAnchorElement || element instanceof HTMLAreaElement) return element.href
  // An SVG link holds its address as written, perhaps relative, so it is resolved here; `href` of
  // an HTML link is already absolute.
  return element instanceof SVGAElement ? new URL(element.href.baseVal, document.baseURI).href : undefined
}

const selectionIn = (element: Element | undefined): string => {
  if (!element || !isTextField(element)) return getSelection()?.toString() ?? ""
  // Fields without a text selection give null for both ends, which makes the slice empty. What is
  // selected in a password field is never told.
  const { selectionStart, selectionEnd, type, value } = element
  return type === "password" ? "" : value.slice(selectionStart ?? 0, selectionEnd ?? 0)
}

export const menuTargetOf = (event: MouseEvent): MenuTarget => {
  const path = event.composedPath().filter((node): node is Element => node instanceof Element)
  const [target] = path
  const image = target instanceof HTMLImageElement ? target : undefined
  const canvas = target instanceof HTMLCanvasElement
  const media = target instanceof HTMLMediaElement ? target : undefined
  return {
    x: event.clientX,
    y: event.clientY,
    linkUrl: address(path.map(linkOf).find(Boolean)),
    sourceUrl: address(image?.currentSrc || image?.src || media?.currentSrc),
    image: canvas || (image !== undefined && image.naturalWidth > 0),
    editable: path.some((element) => isTextField(element) || (element as HTMLElement).isContentEditable),
    selection: selectionIn(target).slice(0, MAX_TEXT),
  }
}
