import type {} from "./driver.ts"

/** Has the drag that the present press may become carry a file. The page doesn't hear it begin: it could read the file. */
export const carryFiles = (): void => {
  const { listen, on } = ferrune
  let carrier: HTMLInputElement | undefined
  on("carrier", () => {
    carrier = Object.assign(document.createElement("input"), { type: "file" })
    return carrier
  })
  listen(window, "pointerdown", () => {
    carrier = undefined
  })
  listen(window, "dragstart", (event: DragEvent) => {
    const [file] = carrier?.files ?? []
    if (!file || !event.isTrusted) return
    event.stopImmediatePropagation()
    event.dataTransfer?.clearData()
    event.dataTransfer?.items.add(file)
  })
}
