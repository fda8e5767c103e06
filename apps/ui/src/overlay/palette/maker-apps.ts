import { type MakerLink, pinnableApps } from "../../workspace/maker-links.ts"
import { bareUrl, bestScore, fuzzyScore } from "../search/index.ts"

const MOST = 6

/** The maker's apps and their sections whose title and address hold every word, in the catalogue's order. */
export const searchMakerApps = (
  query: string,
  catalogue: ReadonlyArray<MakerLink> = pinnableApps,
): ReadonlyArray<MakerLink> => {
  const words = query.split(/\s+/).filter(Boolean)
  const holds = ({ title, url }: MakerLink) =>
    words.every((word) => bestScore(fuzzyScore(word, title), fuzzyScore(word, bareUrl(url))) !== null)
  return catalogue.filter(holds).slice(0, MOST)
}

export const asksForMaker = (query: string): boolean => /^ferrune(?:\s|$)/i.test(query)
