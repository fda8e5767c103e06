/*
 * Turns the till's virtual document into Preact elements, one node at a time and from the root
 * down. A node is dropped, or gets a tag the page accepts, a filtered set of attributes and, if it
 * is a control, its behaviour. Clicks and typing travel the other way: the handler receives the
 * virtual node itself, so the till acts on its own document and the page is then drawn again.
 */
import { type ComponentChild, h } from "preact"
import { pictureFor } from "./pictures.ts"
import type { VirtualNode } from "./virtual-node.ts"

/** A click tells which one in a row it is; typing brings the field's new value. */
type ControlHandler = (node: VirtualNode, value?: string, clicks?: number) => void

const UNSEEN = new Set(["script", "style", "noscript"])

const TAGS = new Set(
  [
    "div header footer main button span strong small nav label section p b i em h1 h2 h3 hr input img kbd",
    "svg path circle rect line",
  ].flatMap((tags) => tags.split(" ")),
)

/**
 * The first group matches prefixes, the second whole names. `href`, `src`, `disabled` and inline
 * handlers such as `onclick` don't get through; what is needed of them is worked out separately
 * below.
 */
const KEPT =
  /^(aria-|data-|stroke-)|^(id|role|class|inputmode|tabindex|style|placeholder|alt|width|height|viewBox|fill|stroke|d|cx|cy|r|x|y|rx)$/

const attributesOf = (node: VirtualNode): Record<string, unknown> =>
  Object.fromEntries([...node.attrs].filter(([name]) => KEPT.test(name)))

const fieldLabel = ({ attrs, id }: VirtualNode): string => attrs.get("aria-label") || attrs.get("placeholder") || id

/**
 * `||` rather than `??`, so that an empty label or a button with nothing but an icon element falls
 * through to the next choice.
 */
const buttonLabel = ({ attrs, textContent }: VirtualNode): string =>
  attrs.get("aria-label") || textContent.trim() || attrs.get("title") || attrs.get("data-act") || "Ouvrir"

const tagOf = ({ tag }: VirtualNode): string => {
  // A link becomes a button, so a click reaches the handler instead of making the browser
  // navigate.
  if (tag === "a") return "button"
  return TAGS.has(tag) ? tag : "span"
}

const isControl = ({ attrs }: VirtualNode): boolean => attrs.has("data-act") || attrs.has("href")

/** What makes a control work, or says that it doesn't here. */
const controlProps = (node: VirtualNode, tag: string, handler: ControlHandler, offered: boolean) => {
  if (offered) {
    return {
      onClick: (event: MouseEvent) => {
        // A control can lie inside another one; without this the outer one would act on the same
        // click.
        event.stopPropagation()
        // `undefined` marks a click as opposed to typing. `event.detail` is the browser's click
        // count, 2 for the second click of a double click.
        handler(node, undefined, event.detail)
      },
    }
  }
  // A scrim that isn't offered is left plain, without the look or title of an unavailable control.
  if (node.attrs.get("data-act") === "scrim") return {}
  return {
    "aria-disabled": "true",
    ...(tag === "button" ? { disabled: true } : {}),
    ...(node.disabled ? {} : { "data-unavailable": "1", title: "Indisponible en formation locale" }),
  }
}

const fieldProps = (node: VirtualNode, handler: ControlHandler) => ({
  "aria-label": fieldLabel(node),
  autocomplete: "off",
  value: node.value,
  onInput: ({ currentTarget }: { readonly currentTarget: HTMLInputElement }) => handler(node, currentTarget.value),
})

/** The page's elements for an element of the till's document; controls that the simulation lacks are greyed out. */
export const toElementTree = (
  node: VirtualNode | string,
  key: number,
  handler: ControlHandler,
  can: (node: VirtualNode) => boolean,
): ComponentChild => {
  if (typeof node === "string") return node
  if (UNSEEN.has(node.tag) || node.attrs.has("hidden")) return null
  const tag = tagOf(node)
  const source = tag === "img" ? pictureFor(node.attrs.get("src") ?? "") : undefined
  // An image without a picture of its own is left out, not drawn broken.
  if (tag === "img" && source === undefined) return null
  // Later spreads override earlier ones, so the order matters: `controlProps` comes last and its
  // `disabled: true` beats the `false` of a button that the till itself has enabled. A `data-key`
  // lets an element follow its node when siblings move; the position is the fallback.
  const props: Record<string, unknown> = {
    ...attributesOf(node),
    key: node.attrs.get("data-key") ?? key,
    ...(source === undefined ? {} : { src: source }),
    ...(tag === "button" ? { type: "button", "aria-label": buttonLabel(node), disabled: node.disabled } : {}),
    ...(tag === "input" ? fieldProps(node, handler) : {}),
    ...(isControl(node) ? controlProps(node, tag, handler, can(node)) : {}),
  }
  const children = node.children.map((child, at) => toElementTree(child, at, handler, can))
  return h(tag, props, ...children)
}
