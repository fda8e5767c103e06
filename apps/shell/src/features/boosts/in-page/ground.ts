const hasGround = (element: Element): boolean => {
  const { backgroundColor, backgroundImage, colorScheme } = getComputedStyle(element)
  return backgroundColor !== "rgba(0, 0, 0, 0)" || backgroundImage !== "none" || colorScheme.includes("dark")
}

/** Only a frame that lies directly in the page has that behind it. */
const look = (): boolean =>
  parent === top && ![document.documentElement, document.body].some((part) => part && hasGround(part))

export const lacksGround = (): Promise<boolean> =>
  new Promise((tell) => {
    if (document.readyState === "complete") tell(look())
    else addEventListener("load", () => tell(look()), { once: true })
  })
