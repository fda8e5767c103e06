export const TOAST_MS = 2000

let lastToastId = 0
/** For the toasts of all windows. */
export const nextToastId = (): number => ++lastToastId
