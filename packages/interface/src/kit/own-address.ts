/** The hosts that stand for our own schemes, which an interface document can't load by their names. */
export const ownAddress = (address: string): string => {
  const own = /^(vesk-(?:icon|snapshot|file)|vesk-widget|ferrune-quarn|crx):\/\/([^/?#]*)(.*)$/.exec(address)
  if (own === null) return address
  const [, scheme, host, rest] = own
  return `https://${scheme}.invalid/${host}${rest}`
}
