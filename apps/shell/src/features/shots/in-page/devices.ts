/** How wide a phone lays out a page that isn't made for it. */
const USUAL_WIDTH = 980
const [LEAST_WIDTH, MOST_WIDTH] = [200, 4000]
const GROWS_WITHIN_MS = 2000

const nextFrame = () => new Promise((done) => requestAnimationFrame(done))

/** How wide a phone of that width lays the page out. */
export const layoutWidth = (deviceWidth: number): number => {
  const wanted = [...document.querySelectorAll<HTMLMetaElement>('meta[name="viewport" i]')].at(-1)?.content ?? ""
  const read = (name: string) => new RegExp(`(?:^|[,;\\s])${name}\\s*=\\s*([\\w.-]+)`, "i").exec(wanted)?.[1]
  const [width, scale] = [read("width"), Number(read("initial-scale"))]
  const asked = [width === "device-width" ? deviceWidth : Number(width), deviceWidth / scale]
  const widest = Math.max(...asked.filter((each) => each >= LEAST_WIDTH && each <= MOST_WIDTH))
  return widest > 0 ? widest : Math.max(USUAL_WIDTH, deviceWidth)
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
    setTimeout(() => done(false), GROWS_WITHIN_MS)
  })
}

/** Waits for the pictures in sight, which a page may load only now that they are; at most for that long. */
export const picturesLoaded = async (atMost: number): Promise<boolean> => {
  // A picture that waits for its turn is seen in one frame, and asked for in the next.
  await nextFrame()
  await nextFrame()
  const loading = [...document.images].filter((image) => {
    const { top, bottom } = image.getBoundingClientRect()
    return !image.complete && top < innerHeight && bottom > 0 && image.checkVisibility()
  })
  const loaded = Promise.all(loading.map((image) => image.decode().catch(() => {}))).then(() => true)
  return Promise.race([loaded, new Promise<boolean>((done) => setTimeout(() => done(false), atMost))])
}

/** Waits until the page has that width, at that density. */
export const sizeReached = async (width: number, density: number): Promise<boolean> => {
  const isReached = () => Math.abs(innerWidth - width) <= 1 && Math.abs(devicePixelRatio / density - 1) < 0.01
  while (!isReached()) await nextFrame()
  return true
}
