/*
 * Thin wrappers around Preact's h that build the elements a mod returns from its draw function.
 * box, text and button take kit styles and turn them into CSS with kitStyle, whereas h hands its
 * properties to Preact untouched.
 */
import { type KitStyle, kitStyle } from "@ferrune/interface/kit"
import { h } from "preact"
import type { Mod } from "./mod.ts"

type Pieces = Pick<Mod, "h" | "box" | "text" | "button" | "progress">

const BODY: KitStyle = { font: "body" }

/** What a mod draws with. Whatever else it wants it makes with `h`. */
export const pieces: Pieces = {
  h: (tag, properties, ...children) => h(tag, properties ?? null, ...children),
  box: (style, ...children) => h("div", { style: kitStyle(style) }, ...children),
  text: (text, style = BODY) => h("span", { style: kitStyle(style) }, text),
  button: ({ label, click, title, name, primary, pressed, disabled, style = {} }) =>
    h(
      "button",
      {
        type: "button",
        class: primary ? "primary" : "",
        style: kitStyle(style),
        title,
        disabled,
        "aria-label": name,
        "aria-pressed": pressed,
        onClick: click,
      },
      label,
    ),
  // The bar's width is held between 0% and 100%: a share of 0.25 gives 25%, and 1.3 still gives
  // 100%.
  progress: (label, share) =>
    h(
      "div",
      { class: "progress", role: "progressbar", "aria-label": label, "aria-valuenow": Math.round(share * 100) },
      h("div", { style: { width: `${Math.min(1, Math.max(0, share)) * 100}%` } }),
    ),
}
