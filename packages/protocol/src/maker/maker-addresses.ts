/**
 * Where the maker's own web apps live. A build without them leaves every address empty: then no page
 * counts as one of the maker's. The origin has no final slash, the start addresses have one.
 */
export const makerAddresses = {
  manageOrigin: "",
  support: "",
  design: "",
  catalogue: "",
  share: "",
  pos: "",
  outils: "",
  docs: "",
  appsPage: "",
}
export type MakerAddresses = typeof makerAddresses

export const { manageOrigin, support: supportUrl } = makerAddresses
