/** A key that no keyboard has. */
export const PROBE_CODE = 232

/** Sent to documents as its text, so it uses nothing from outside. */
export const isProbe = ({ keyCode }: KeyboardEvent): boolean => keyCode === 232
