/** Addresses that Chromium shows, or refuses, by itself. */
export const SHOWN = /^(https?|about|blob|data|javascript|view-source|filesystem|chrome-extension):/i

/** Chromium's own pages. No frame shows them, and all of Chromium ends when one is sent to `chrome://newtab`. */
export const CHROMIUM_PAGE = /^(?:view-source:)?(?:chrome|chrome-untrusted|chrome-search|devtools):/i

/** Whether only another application could open the address. */
export const leadsOutside = (url: string): boolean => URL.canParse(url) && !SHOWN.test(url)
