const MAX_ELEMENTS = 16

const sounds = (element: HTMLMediaElement): boolean =>
  !element.paused && !element.ended && !element.muted && element.volume > 0

/** What the page has played lately. `changed` hears when that may have begun or ended to sound. */
export const followMedia = (changed: () => void) => {
  const known = new Set<HTMLMediaElement>()
  let paused: ReadonlyArray<HTMLMediaElement> = []

  const forget = ({ currentTarget }: Event): void => {
    const element = currentTarget as HTMLMediaElement
    known.delete(element)
    element.removeEventListener("emptied", forget)
    for (const type of ["play", "pause", "ended"]) element.removeEventListener(type, changed)
    changed()
  }

  return {
    /** The newest comes last. */
    hear: (element: HTMLMediaElement): void => {
      if (!known.delete(element)) {
        element.addEventListener("emptied", forget)
        for (const type of ["play", "pause", "ended"]) element.addEventListener(type, changed)
      }
      known.add(element)
      const [oldest] = known
      if (known.size > MAX_ELEMENTS && oldest) known.delete(oldest)
    },
    /** Nothing when the page has played nothing. */
    isPlaying: (): boolean | undefined => (known.size > 0 ? [...known].some(sounds) : undefined),
    pause: (): void => {
      paused = [...known].filter(sounds)
      for (const element of paused) element.pause()
    },
    /** Plays what was paused here, else the newest. */
    play: (): void => {
      const newest = [...known].slice(-1)
      for (const element of paused.length > 0 ? paused : newest) element.play().catch(() => {})
      paused = []
    },
  }
}
