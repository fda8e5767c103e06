import type { BoxAnswer, Desktop, HostWindow, MessageBox } from "@ferrune/engine"
import { askForView, askInWindow, type BoxContent, type Pages } from "@ferrune/platform"
import { inOneLine, readable } from "@ferrune/platform/shared/foreign-text.ts"
import { Effect } from "effect"
import { windows } from "../chromium/natives.ts"

type Questions = Pick<Desktop["Service"], "ask" | "askWithCheckbox" | "askNow">

/** Whatever else a box tells of, its words are ours. */
const contentOf = (box: MessageBox): BoxContent => ({
  message: inOneLine(box.message),
  detail: readable(box.detail ?? ""),
  buttons: (box.buttons ?? ["OK"]).map(inOneLine),
  defaultButton: box.defaultButton ?? 0,
  cancelButton: box.cancelButton ?? 0,
})

const ask = (window: HostWindow, content: BoxContent, onShown?: () => void): Effect.Effect<BoxAnswer> =>
  Effect.promise(async (signal) => {
    const answer = await askInWindow(windows.nativeOf(window), content, { signal, onShown })
    return answer ?? { button: content.cancelButton, checked: false }
  })

export const questions: Questions = {
  ask: (window, box) => Effect.map(ask(window, contentOf(box), box.onShown), ({ button }) => button),
  askWithCheckbox: (window, box, checkbox) => ask(window, { ...contentOf(box), checkbox }),
  askNow: async (window, box, signal) => {
    const content = contentOf(box)
    const answer = await askInWindow(windows.nativeOf(window), content, { isUrgent: true, ...(signal && { signal }) })
    return answer?.button ?? content.cancelButton
  },
}

const OK = 0

const RESEND: BoxContent = {
  message: "Send the form again?",
  detail:
    "This page was the answer to a form. Reloading it repeats whatever the form did, such as an order or a payment.",
  buttons: ["Send Again", "Cancel"],
  defaultButton: 1,
  cancelButton: 1,
}

/** Shows what a page tells or asks by itself, under the name of its site or extension. */
export const showPageDialog: Pages["dialogHandler"] = async (
  { view, pages },
  { kind, message, defaultText, url },
  signal,
) => {
  const extension = pages.nameOwner(url)
  // An extension may be called like a site.
  const speaker = extension === undefined ? URL.parse(url)?.host || "This page" : `The extension “${extension}”`
  const content: BoxContent = {
    message: `${speaker} says`,
    detail: message,
    buttons: kind === "alert" ? ["OK"] : ["OK", "Cancel"],
    defaultButton: OK,
    cancelButton: kind === "alert" ? OK : 1,
    field: kind === "prompt" ? defaultText : undefined,
  }
  const answer = await askForView(view, kind === "resend" ? RESEND : content, signal)
  return answer?.button === OK ? (answer.text ?? "") : undefined
}
