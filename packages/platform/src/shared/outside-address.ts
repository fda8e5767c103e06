/** Addresses that Chromium shows, or refuses, by itself. */
export const SHOWN = /^(https?|about|blob|data|javascript|view-source|filesystem|chrome-extension):/i

/** Whether only another application could open the address. */
export const leadsOutside = (url: string): boolean => URL.canParse(url) && !SHOWN.test(url)
