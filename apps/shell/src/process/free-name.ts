import { parse } from "node:path"

/** The file name itself, or the first numbered one that isn't taken: "report (1).pdf". */
export const freeName = (name: string, isTaken: (name: string) => boolean): string => {
  const { name: stem, ext } = parse(name)
  let free = name
  for (let number = 1; isTaken(free); number++) free = `${stem} (${number})${ext}`
  return free
}
