import { createHash } from "node:crypto"
import { readFile, rename, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { RulesText } from "@ferrune/platform"

/** It may be cut off, after a power failure. */
const isWhole = async (file: string): Promise<boolean> => (await readFile(file, "latin1").catch(() => "")).endsWith("}")

/** Compiling a blocker's rules takes as long as everything else at a start, so it is done once for each state of a set. */
export const compiledIn = async (folder: string, state: string, compile: () => Promise<string>): Promise<RulesText> => {
  const file = join(folder, `ferrune-rules-${createHash("sha256").update(state).digest("hex").slice(0, 16)}.json`)
  if (await isWhole(file)) return { file }
  const text = await compile()
  try {
    await writeFile(`${file}.new`, text)
    await rename(`${file}.new`, file)
    return { file }
  } catch (cause) {
    console.warn("Compiled rules were not kept", cause)
    return { text }
  }
}
