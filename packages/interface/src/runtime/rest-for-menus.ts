/** A finger that rests opens a menu. A drag that began with that would take the next tap from it. */
export const restForMenus = (): void => {
  let isFinger = false
  const listen = (type: string, listener: (event: never) => void) =>
    document.addEventListener(type, listener as EventListener, { capture: true })
  listen("pointerdown", ({ pointerType }: PointerEvent) => {
    isFinger = pointerType === "touch"
  })
  listen("dragstart", (event: DragEvent) => {
    if (!isFinger) return
    event.preventDefault()
    event.stopImmediatePropagation()
  })
}
