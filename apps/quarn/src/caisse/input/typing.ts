import type { DrawingRoot } from "../drawing/drawing-root.ts"
import type { TillElement } from "../environment.ts"
import type { Till, TillModule } from "../till.ts"

/** Tells the module that owns the field what was typed; a field that no module knows is an add-on's. */
export const listenForInput = (
  till: Till,
  root: TillElement,
  inputs: NonNullable<TillModule["inputs"]>,
  drawing: DrawingRoot,
): void => {
  root.addEventListener("input", (event) => {
    const field = event.target
    const typed = Object.hasOwn(inputs, field.id) ? inputs[field.id] : undefined
    if (typed === undefined) return till.addOns.tell("input", event)
    typed(till, field)
    // The till knows this value now: only when it says another one may a drawing change the field.
    if (field.value !== undefined) field.setAttribute("value", field.value)
    drawing.forget()
  })
}
