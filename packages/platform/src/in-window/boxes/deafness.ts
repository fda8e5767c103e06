const DEAF_MS = 500

/**
 * A user who is typing or clicking away must not agree to something that just came up, and has to stop first: each press in
 * the time after `begin` begins that time anew.
 */
export const makeDeafness = (surface: HTMLElement) => {
  let until = 0
  for (const type of ["keydown", "pointerdown"]) {
    const extend = ({ timeStamp }: Event) => {
      if (timeStamp < until) until = timeStamp + DEAF_MS
    }
    surface.addEventListener(type, extend, { capture: true })
  }
  return {
    begin: (at: number): void => {
      until = at + DEAF_MS
    },
    covers: ({ timeStamp }: Event): boolean => timeStamp < until,
  }
}
