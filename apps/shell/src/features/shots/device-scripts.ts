/** These run inside the pictured page, sent as their text: they use nothing from outside their bodies. */

/** How wide a phone of that width lays the page out. */
export const layoutWidth = (deviceWidth: number): number => {
  const usual = 980
  const [least, most] = [200, 4000]
  const wanted = [...document.querySelectorAll<HTMLMetaElement>('meta[name="viewport" i]')].at(-1)?.content ?? ""
  const read = (name: string) => new RegExp(`(?:^|[,;\\s])${name}\\s*=\\s*([\\w.-]+)`, "i").exec(wanted)?.[1]
  const [width, scale] = [read("width"), Number(read("initial-scale"))]
  const asked = [width === "device-width" ? deviceWidth : Number(width), deviceWidth / scale]
  const widest = Math.max(...asked.filter((each) => each >= least && each <= most))
  return widest > 0 ? widest : Math.max(usual, deviceWidth)
}

/** Waits until the page gets taller, and keeps the height of what would grow with it, such as a first screen. */
export const keepHeights = (): Promise<boolean> => {
  const tall = [...document.body.querySelectorAll<HTMLElement>("*")]
    .map((element) => ({ element, height: element.getBoundingClientRect().height }))
    .filter(({ height }) => height >= innerHeight / 3)
  return new Promise((done) => {
    const keep = () => {
      for (const { element, height } of tall) {
        if (Math.abs(element.getBoundingClientRect().height - height) < 1) continue
        for (const name of ["height", "min-height", "max-height"]) {
          element.style.setProperty(name, `${height}px`, "important")
        }
      }
      done(true)
    }
    addEventListener("resize", () => requestAnimationFrame(keep), { once: true })
    setTimeout(() => done(false), 2000)
  })
}

/** Waits for the pictures in sight, which a page may load only now that they are; at most for that long. */
export const picturesLoaded = async (atMost: number): Promise<boolean> => {
  const frame = () => new Promise((done) => requestAnimationFrame(done))
  // A picture that waits for its turn is seen in one frame, and asked for in the next.
  await frame()
  await frame()
  const loading = [...document.images].filter((image) => {
    const { top, bottom } = image.getBoundingClientRect()
    return !image.complete && top < innerHeight && bottom > 0 && image.checkVisibility()
  })
  const loaded = Promise.all(loading.map((image) => image.decode().catch(() => {}))).then(() => true)
  return Promise.race([loaded, new Promise<boolean>((done) => setTimeout(() => done(false), atMost))])
}
