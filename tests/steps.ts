import { PATIENCE } from "./patience.ts"

/**
 * Code that takes a person's steps in a document of ours: each presses what has that name on screen, or puts something into
 * the field of that name ("Name = text"), as soon as it can. Names go without the count behind them.
 */
export const taking = (...steps: ReadonlyArray<string>): string => `(async () => {
  const pause = (millis) => new Promise((over) => setTimeout(over, millis))
  const nameOf = (one) => one.ariaLabel ?? one.innerText.trim().split("\\n")[0].replace(/ · \\d+$/, "")
  for (const step of ${JSON.stringify(steps)}) {
    const [name, text] = step.split(" = ")
    const controls = text === undefined ? "button, summary" : "label, input, textarea, select"
    const isMeant = (one) => !one.disabled && !one.closest("[inert]") && one.checkVisibility() && nameOf(one) === name
    const find = () => [...document.querySelectorAll(controls)].find(isMeant)
    for (const end = Date.now() + ${PATIENCE.timeout}; !find(); await pause(${PATIENCE.interval}))
      if (Date.now() > end) throw new Error("Nothing is named " + name + " in " + document.body.innerText)
    const found = find()
    const field = found.control ?? found
    if (text === undefined) found.click()
    else {
      field.value = field.options ? [...field.options].find((option) => option.text === text).value : text
      for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }))
    }
    // Until that is drawn.
    await pause(0)
  }
})()`
