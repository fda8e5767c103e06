const LONGEST_BYTES = 12_000

const SECRET = /\b(?:password|token|secret|authorization|cookie)\s*[:=].*/gi
const LINK = /https?:\/\/\S+/gi
const LONG_RUN = /[\w-]{32,}/g
// Tabs and line feeds stay.
const CONTROL = /[\0-\x08\x0b-\x1f\x7f]/g
const PROBLEM = /error|failed|erreur|échec|exception|panic|invalid/i

/** A log without what mustn't be passed on. */
export const cleanLog = (log: string): string =>
  log.replace(CONTROL, " ").replace(SECRET, "[masqué]").replace(LINK, "[lien]").replace(LONG_RUN, "[masqué]")

/** The end of a log file, from the beginning of a line: a secret cut in two would no longer be known as one. */
export const readLog = async (file: Blob): Promise<string> => {
  if (file.size <= LONGEST_BYTES) return cleanLog(await file.text())
  const end = await file.slice(-LONGEST_BYTES).text()
  return cleanLog(end.slice(end.indexOf("\n") + 1))
}

const LONGEST_LINE = 125

export const problemsIn = (log: string): string => {
  const lines = log.split("\n").filter((line) => PROBLEM.test(line))
  const [first] = lines
  if (first === undefined) return "Aucune erreur reconnue dans cet extrait."
  return `${lines.length} lignes à examiner · ${first.slice(0, LONGEST_LINE)}`
}
