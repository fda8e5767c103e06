/** The offer holds until the pointer is next pressed. */
export const makeCarrier = (): HTMLInputElement => {
  const carrier = Object.assign(document.createElement("input"), { type: "file" })
  const ended = new AbortController()
  const options = { capture: true, signal: ended.signal }
  addEventListener("pointerdown", () => ended.abort(), options)
  addEventListener(
    "dragstart",
    ({ dataTransfer }) => {
      for (const file of carrier.files ?? []) dataTransfer?.items.add(file)
    },
    options,
  )
  return carrier
}
