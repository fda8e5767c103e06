import { bareUrl, bestScore, fuzzyScore } from "../search/index.ts"

const MOST = 6

type Link = { readonly title: string; readonly url: string }

/** The maker's own apps whose title and address hold every word, in the catalogue's order. */
export const searchMakerApps = <App extends Link>(query: string, catalogue: ReadonlyArray<App>): ReadonlyArray<App> => {
  const words = query.split(/\s+/).filter(Boolean)
  const holds = ({ title, url }: Link) =>
    words.every((word) => bestScore(fuzzyScore(word, title), fuzzyScore(word, bareUrl(url))) !== null)
  // A build may know no address for some of them.
  return catalogue.filter((app) => app.url !== "" && holds(app)).slice(0, MOST)
}

export const asksForMaker = (query: string): boolean => /^ferrune(?:\s|$)/i.test(query)
