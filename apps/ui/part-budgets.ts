import type { Metafile, Plugin } from "esbuild"

/** What a document of each root may load before it can draw anything, in kilobytes. */
const BUDGETS: Readonly<Record<string, number>> = { app: 280, overlay: 365, "razazi-vav": 215 }

type Outputs = Metafile["outputs"]

const partsOf = (outputs: Outputs, path: string, found = new Set<string>()): ReadonlySet<string> => {
  if (found.has(path)) return found
  found.add(path)
  for (const { kind, path: imported } of outputs[path]?.imports ?? [])
    if (kind === "import-statement") partsOf(outputs, imported, found)
  return found
}

const overweight = (outputs: Outputs): ReadonlyArray<string> =>
  Object.entries(outputs).flatMap(([path, { entryPoint = "" }]) => {
    const root = entryPoint.split("/").at(-2) ?? ""
    const size = [...partsOf(outputs, path)].reduce((sum, part) => sum + (outputs[part]?.bytes ?? 0), 0) / 1000
    const budget = BUDGETS[root] ?? Number.POSITIVE_INFINITY
    return size > budget ? [`"${root}" loads ${Math.ceil(size)} kB with its parts, and may load ${budget}`] : []
  })

/** One import from the wrong place can bring a whole library to every document, and nothing else would tell. */
export const budgets: Plugin = {
  name: "budgets",
  setup: ({ onEnd }) =>
    onEnd(({ metafile }) => ({ errors: overweight(metafile?.outputs ?? {}).map((text) => ({ text })) })),
}
