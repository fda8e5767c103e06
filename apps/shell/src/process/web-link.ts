export const isWebLink = (address: string): boolean => /^https?:$/.test(URL.parse(address)?.protocol ?? "")
