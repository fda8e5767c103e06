/**
 * Cuts an address at its first `#`, line breaks after it included.
 */
export const withoutFragment = (url: string): string => url.replace(/#.*$/s, "")
