import { focusAgain, focusView } from "../boxes/modal.ts"
import { emit } from "../registry.ts"
import { cornerOnScreen } from "../window.ts"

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
  .popup-card span {
    flex: 1; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; text-align: left;
  }
  .popup-card button { width: 26px; height: 26px; border: 0; border-radius: 8px; font-size: 15px; color: inherit; background: none; }
  .popup-card button:hover, .popup-card button:focus-visible { background: light-dark(#0001, #fff2); }
`)
document.adoptedStyleSheets.push(look)

const clamp = (value: number, least: number, most: number): number => Math.max(least, Math.min(value, most))

/** Where pages lie. A card that left it could hide the address bar and paint another. */
const pagesArea = (opener: HTMLElement): DOMRect => {
  const pages = [...document.querySelectorAll<HTMLElement>("controlledframe.view:not(.in-card)")]
  const shown = pages.filter(({ style }) => style.visibility === "visible")
  const boxes = (shown.length === 0 ? [opener] : shown).map((page) => page.getBoundingClientRect())
  const left = Math.max(0, Math.min(...boxes.map((box) => box.left)))
  const top = Math.max(0, Math.min(...boxes.map((box) => box.top)))
  const right = Math.min(innerWidth, Math.max(...boxes.map((box) => box.right)))
  const bottom = Math.min(innerHeight, Math.max(...boxes.map((box) => box.bottom)))
  return new DOMRect(left, top, right - left, bottom - top)
}

interface Wanted {
  readonly width?: number | undefined
  readonly height?: number | undefined
}

const sizeIn = (area: DOMRect, { width, height }: Wanted) => ({
  width: Math.floor(clamp(width || DEFAULT_SIZE.width, 240, area.width - 2 * MARGIN)),
  height: Math.floor(clamp(height || DEFAULT_SIZE.height, 160, area.height - HEADER - 2 * MARGIN)),
})

/** For a page that begins before it has its card. */
export const sizeForCard = (element: HTMLElement, opener: HTMLElement, wanted: Wanted): void => {
  const { width, height } = sizeIn(pagesArea(opener), wanted)
  Object.assign(element.style, { width: `${width}px`, height: `${height}px` })
  element.getBoundingClientRect()
}

/** As a page knows its window: on the screen, with the header. */
export interface CardPlace {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface PopupCard {
  readonly place: () => CardPlace
  /** The page moves or sizes its window, as far as there is room for it. */
  readonly change: (wish: Partial<CardPlace>) => void
  /** Says whose page this is; the page has no say in it. */
  readonly setOrigin: (origin: string, isSite: boolean) => void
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
  { width, height, ...wish }: Partial<CardPlace>,
): PopupCard => {
  let wanted = { width, height }
  const header = document.createElement("div")
  header.className = "popup-card"
  const origin = document.createElement("bdi")
  origin.dir = "ltr"
  origin.textContent = "about:blank"
  const label = document.createElement("span")
  label.append(origin)
  const close = document.createElement("button")
  close.textContent = "×"
  close.ariaLabel = "Close"
  close.onclick = () => emit("pages.dismissed", { frame })
  header.append(label, close)
  document.body.append(header)
  element.classList.add("in-card")

  let corner: { readonly x: number; readonly y: number } | undefined
  const moveTo = ({ x, y }: Partial<CardPlace>) => {
    const screen = cornerOnScreen()
    const { left, top } = header.getBoundingClientRect()
    if (x !== undefined || y !== undefined)
      corner = { x: x === undefined ? left : x - screen.x, y: y === undefined ? top : y - screen.y }
  }
  const readPlace = (): CardPlace => {
    const screen = cornerOnScreen()
    const { left, top, width } = header.getBoundingClientRect()
    return { x: left + screen.x, y: top + screen.y, width, height: HEADER + element.getBoundingClientRect().height }
  }
  let told = ""
  const place = () => {
    put()
    const now = JSON.stringify(readPlace())
    if (now !== told) emit("pages.cardPlaced", { frame, place: now })
    told = now
  }
  const put = () => {
    const area = pagesArea(opener)
    const { width, height } = sizeIn(area, wanted)
    const spare = { x: area.width - width, y: area.height - HEADER - height }
    const left = Math.round(corner ? clamp(corner.x, area.left, area.left + spare.x) : area.left + spare.x / 2)
    const top = Math.round(corner ? clamp(corner.y, area.top, area.top + spare.y) : area.top + spare.y / 2)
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

  header.onmousedown = (event) => {
    event.preventDefault()
    focusAgain(element)
  }
  header.onpointerdown = ({ target, pointerId, clientX, clientY }) => {
    if (target === close) return
    const { left, top } = header.getBoundingClientRect()
    header.setPointerCapture(pointerId)
    header.onpointermove = (event) => {
      corner = { x: left + event.clientX - clientX, y: top + event.clientY - clientY }
      place()
    }
    header.onpointerup = () => {
      header.onpointermove = null
    }
  }

  // The card is there whenever its opener is, and within the pages' area however that changes.
  const follow = () => {
    const { visibility } = opener.style
    for (const { style } of [header, element]) Object.assign(style, { visibility, zIndex: opener.style.zIndex })
    place()
  }
  const openerChanges = new MutationObserver(follow)
  openerChanges.observe(opener, { attributeFilter: ["style"] })
  follow()
  moveTo(wish)
  place()

  return {
    place: readPlace,
    change: ({ width, height, ...wish }) => {
      moveTo(wish)
      wanted = { width: width ?? wanted.width, height: height === undefined ? wanted.height : height - HEADER }
      place()
    },
    setOrigin: (text, isSite) => {
      origin.textContent = text
      // A site's name that is too long loses its beginning: its end says whose it is.
      label.dir = isSite ? "rtl" : "ltr"
    },
    remove: () => {
      if (document.activeElement === element || header.contains(document.activeElement)) focusView(opener)
      openerChanges.disconnect()
      header.remove()
    },
  }
}
