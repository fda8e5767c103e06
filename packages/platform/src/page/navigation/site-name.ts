/** The rest of an address is the page's to choose, and could name another site. */
export const siteNameOf = (address: string): string => {
  const url = URL.parse(address)
  if (url === null) return ""
  return URL.parse(url.origin)?.host ?? (url.protocol === "about:" ? `about:${url.pathname}` : url.protocol)
}
