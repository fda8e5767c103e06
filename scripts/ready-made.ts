import { pathToFileURL } from "node:url"

/** The modules that bundle what runs in documents. */
export const BUNDLING = /[\\/](host-script|document-scripts|context-scripts)\.ts$/

/** A module with its values worked out now, and not wherever it is loaded. */
export const readyMade = async (path: string): Promise<string> => {
  const made: object = await import(pathToFileURL(path).href)
  return Object.entries(made)
    .map(([name, value]) => `export const ${name} = ${JSON.stringify(value)}`)
    .join("\n")
}
