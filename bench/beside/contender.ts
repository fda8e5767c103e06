/** The clock that all processes of this machine share, in milliseconds. */
export const now = (): number => performance.timeOrigin + performance.now()

/** A browser that runs. What its pages see of an order, they tell their site themselves. */
export interface Running {
  readonly processId: number
  /** When the window first had something drawn in it. */
  readonly drawnAt: () => Promise<number>
  /** Opens the address in a new tab and shows it. Gives the tab's id. */
  readonly open: (url: string) => Promise<string>
  readonly close: (tab: string) => Promise<void>
  readonly show: (tab: string) => Promise<void>
  /** Types a letter into the tab that is shown. */
  readonly type: (tab: string) => Promise<void>
  readonly quit: () => Promise<void>
}

export interface Contender {
  readonly name: string
  /** Starts the browser on its profile, with this page as its only tab, and with the extensions in these folders. */
  readonly start: (folder: string, url: string, extensions?: ReadonlyArray<string>) => Running
}

export const FIRST_DRAWING = `new Promise((resolve) => new PerformanceObserver((list) => {
  const [entry] = list.getEntriesByName("first-contentful-paint")
  if (entry) resolve(performance.timeOrigin + entry.startTime)
}).observe({ type: "paint", buffered: true }))`

export const KEY_EVENTS = [
  { type: "keyDown", key: "a", code: "KeyA", text: "a", windowsVirtualKeyCode: 65 },
  { type: "keyUp", key: "a", code: "KeyA", windowsVirtualKeyCode: 65 },
] as const
