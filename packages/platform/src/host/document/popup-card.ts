import { focusView } from "./modal.ts"
import { emit } from "./registry.ts"

/** Room for the page's own edge, and for a card that is dragged to the window's edge. */
const HEADER = 36
const MARGIN = 24
const DEFAULT_SIZE = { width: 1000, height: 760 }

const look = new CSSStyleSheet()
look.replaceSync(`
  .popup-card {
    position: fixed; display: flex; align-items: center; gap: 8px; box-sizing: border-box; height: ${HEADER}px;
    padding: 0 6px 0 14px; border-radius: 12px 12px 0 0; font: 500 13px system-ui, sans-serif; cursor: default;
    user-select: none; color: light-dark(#222, #eee); background: light-dark(#f4f4f5, #2b2b2f);
    box-shadow: 0 0 0 1px #0003; color-scheme: light dark;
  }
  .popup-card span { flex: 1; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; }
  .popup-card button { width: 26px; height: 26px; border: 0; border-radius: 8px; font-size: 15px; color: inherit; background: none; }
  .popup-card button:hover, .popup-card button:focus-visible { background: light-dark(#0001, #fff2); }
`)
document.adoptedStyleSheets.push(look)

const clamp = (value: number, least: number, most: number): number => Math.max(least, Math.min(value, most))

export interface PopupCard {
  /** Says whose page this is; the page has no say in it. */
  readonly setOrigin: (origin: string) => void
  readonly remove: () => void
}

/**
 * A window that a page opened, as a card over its opener. Only within the opener's own window do the two pages keep hold of
 * each other, which signing in and paying rest on.
 */
export const showPopupCard = (
  frame: string,
  element: HTMLElement,
  opener: HTMLElement,
  wanted: { readonly width: number; readonly height: number },
): PopupCard => {
  const width = clamp(wanted.width || DEFAULT_SIZE.width, 240, innerWidth - 2 * MARGIN)
  const height = clamp(wanted.height || DEFAULT_SIZE.height, 160, innerHeight - HEADER - 2 * MARGIN)
  const header = document.createElement("div")
  header.className = "popup-card"
  const origin = document.createElement("span")
  origin.textContent = "about:blank"
  const close = document.createElement("button")
  close.textContent = "×"
  close.ariaLabel = "Close"
  close.onclick = () => emit("pages.dismissed", { frame })
  header.append(origin, close)
  document.body.append(header)

  const place = (x: number, y: number) => {
    const left = clamp(x, MARGIN - width, innerWidth - MARGIN)
    const top = clamp(y, 0, innerHeight - HEADER)
    Object.assign(header.style, { left: `${left}px`, top: `${top}px`, width: `${width}px` })
    Object.assign(element.style, {
      left: `${left}px`,
      top: `${top + HEADER}px`,
      width: `${width}px`,
      height: `${height}px`,
      borderRadius: "0 0 12px 12px",
      background: "#fff",
      boxShadow: "0 0 0 1px #0003, 0 12px 40px #0006",
    })
  }
  place((innerWidth - width) / 2, (innerHeight - height - HEADER) / 2)

  header.onpointerdown = ({ target, pointerId, clientX, clientY }) => {
    if (target === close) return
    const { left, top } = header.getBoundingClientRect()
    header.setPointerCapture(pointerId)
    header.onpointermove = (event) => place(left + event.clientX - clientX, top + event.clientY - clientY)
    header.onpointerup = () => {
      header.onpointermove = null
    }
  }

  // The card is there whenever its opener is.
  const follow = () => {
    const { visibility } = opener.style
    for (const { style } of [header, element]) Object.assign(style, { visibility, zIndex: opener.style.zIndex })
  }
  const openerChanges = new MutationObserver(follow)
  openerChanges.observe(opener, { attributeFilter: ["style"] })
  follow()

  return {
    setOrigin: (text) => {
      origin.textContent = text
    },
    remove: () => {
      if (document.activeElement === element || header.contains(document.activeElement)) focusView(opener)
      openerChanges.disconnect()
      header.remove()
    },
  }
}
