const isOurs = (other: Window): boolean => {
  try {
    return other.document !== null
  } catch {
    return false
  }
}

/** The documents that a frame in this one can post to, whose windows it reaches by way of the topmost. */
const reachable = (): ReadonlyArray<Window> => {
  const top = window.top ?? window
  return [top, ...Array.from(top, (_, at) => top[at] as Window)].filter(isOurs)
}

/** Hears what a frame posts past its port, where it has nothing to say. Gives what ends that. */
export const onStrayMessage = (frame: HTMLIFrameElement, heard: () => void): (() => void) => {
  const hear = ({ source }: MessageEvent): void => {
    if (source !== null && source === frame.contentWindow) heard()
  }
  const windows = reachable()
  for (const one of windows) one.addEventListener("message", hear)
  return () => {
    for (const one of windows) one.removeEventListener("message", hear)
  }
}
