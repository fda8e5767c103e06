import type { BoxAnswer, BoxContent } from "../../shared/host-requests.ts"
import { emit, register } from "../registry.ts"
import { makeDeafness } from "./deafness.ts"
import { createModal, element, mayBeCovered } from "./modal.ts"

interface Box {
  readonly id: number
  readonly dialog: HTMLDialogElement
  /** Null when the question is taken back. */
  readonly answer: (answer: BoxAnswer | null) => void
}

/** The first one is on screen, the others wait for it. */
let boxes: ReadonlyArray<Box> = []

const showFirst = (): void => {
  const [first, ...others] = boxes
  // In this order, so that the keyboard doesn't go back to a view in between.
  if (first && !first.dialog.open) {
    first.dialog.showModal()
    emit("boxes.shown", { id: first.id })
  }
  for (const { dialog } of others) dialog.close()
}

const finish = (box: Box | undefined, answer: BoxAnswer | null): void => {
  if (!box || !boxes.includes(box)) return
  boxes = boxes.filter((other) => other !== box)
  showFirst()
  const end = () => {
    box.dialog.remove()
    box.answer(answer)
  }
  if (box.dialog.open) {
    box.dialog.addEventListener("close", end)
    box.dialog.close()
  } else end()
}

const stepFocus = (buttons: ReadonlyArray<HTMLElement>, { key, target }: KeyboardEvent): void => {
  const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[key]
  const at = buttons.indexOf(target as HTMLElement)
  if (step !== undefined && at !== -1) buttons.at((at + step) % buttons.length)?.focus()
}

/** Past the last control, Chromium would take the keyboard out of the box. */
const cycleFocus = (dialog: HTMLElement, event: KeyboardEvent): void => {
  event.preventDefault()
  const controls = [...dialog.querySelectorAll<HTMLElement>("input, button")]
  const at = controls.indexOf(event.target as HTMLElement)
  controls.at((at + (event.shiftKey ? -1 : 1)) % controls.length)?.focus()
}

const drawBox = (content: BoxContent, choose: (answer: BoxAnswer) => void): HTMLDialogElement => {
  const { message, detail, checkbox, field, defaultButton, cancelButton } = content
  const dialog = createModal("box")
  const check = element("input", { type: "checkbox" })
  const text = element("input", { value: field ?? "", ariaLabel: detail, autofocus: field !== undefined })
  text.addEventListener("focus", () => text.select(), { once: true })
  const deafness = makeDeafness(dialog)

  const press = (button: number, event: UIEvent) => {
    const isEarly = deafness.covers(event)
    // Refusing is always safe, but not for who is typing: what they refuse unseen may never be asked again.
    const isTyped = isEarly && event.detail === 0
    if (!event.isTrusted || isTyped || (button !== cancelButton && (isEarly || mayBeCovered()))) return
    choose({ button, checked: check.checked, text: text.value })
  }
  const buttons = content.buttons.map((label, index) =>
    element("button", {
      textContent: label,
      className: index === defaultButton ? "primary" : "",
      autofocus: index === defaultButton && field === undefined,
      onclick: (event) => press(index, event),
    }),
  )
  // As everywhere in the interface, the button that goes on comes last.
  const inOrder = buttons.toReversed()

  dialog.role = "alertdialog"
  dialog.ariaLabel = message
  dialog.ariaDescription = detail
  dialog.append(
    element("div", { className: "text" }, element("h1", {}, message), ...(detail ? [element("p", {}, detail)] : [])),
    ...(field === undefined ? [] : [text]),
    ...(checkbox === undefined ? [] : [element("label", {}, check, checkbox)]),
    element("footer", {}, ...inOrder),
  )
  dialog.addEventListener("beforetoggle", ({ timeStamp }) => deafness.begin(timeStamp))
  dialog.addEventListener("keydown", (event) => {
    if (event.key === "Enter" && event.target instanceof HTMLInputElement) press(defaultButton, event)
    else if (event.key === "Tab") cycleFocus(dialog, event)
    else stepFocus(inOrder, event)
  })
  return dialog
}

const ask = ({ id, content, isUrgent }: { id: number; content: BoxContent; isUrgent: boolean }) =>
  new Promise<BoxAnswer | null>((resolve) => {
    const dialog = drawBox(content, (answer) => finish(box, answer))
    const box: Box = { id, dialog, answer: resolve }
    // Escape closes it; so does making way for another box, which then comes first.
    dialog.addEventListener("close", () => {
      if (boxes[0] === box && !dialog.open) finish(box, { button: content.cancelButton, checked: false, text: "" })
    })
    boxes = isUrgent ? [box, ...boxes] : [...boxes, box]
    showFirst()
  })

const takeBack = ({ id }: { id: number }): void =>
  finish(
    boxes.find((box) => box.id === id),
    null,
  )

export const functions = register({ "boxes.ask": ask, "boxes.takeBack": takeBack })
