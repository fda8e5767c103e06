/** What marks carry (`given-keys.ts`): the number of a key and characters that no keyboard has. */
export const MARK = 232
/** Those below the others only ask who has the keyboard. */
export const PROBES = 0xe000
export const TO_PAGE = 0xe800
export const TO_GUEST = 0xefff
export const TO_INTERFACE = 0xf000
export const TO_PROGRAM = 0xf001
/** The key is Chromium's: no document uses or hears it. */
export const TO_CHROMIUM = "\uf003"
/** Keys were missed here. */
export const WARNING = "\uf002"
