import { createHash } from "node:crypto"
import { readFile, rename, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { base64Of, type CompiledRules, compileRules, type RequestRule } from "@ferrune/platform"

const numbersIn = (text: string): Uint32Array => new Uint32Array(Uint8Array.from(Buffer.from(text, "base64")).buffer)

/** Compiling a blocker's rules takes as long as everything else at a start, so it is done once for each state of a set. */
export const compiledIn = async (
  folder: string,
  state: string,
  read: () => Promise<ReadonlyArray<RequestRule>>,
): Promise<CompiledRules> => {
  const file = join(folder, `ferrune-rules-${createHash("sha256").update(state).digest("hex").slice(0, 16)}.json`)
  try {
    const saved = JSON.parse(await readFile(file, "utf8")) as CompiledRules & { places: string; table: string }
    return { ...saved, places: numbersIn(saved.places), table: numbersIn(saved.table) }
  } catch {
    const rules = await compileRules(await read())
    const text = JSON.stringify({ ...rules, places: base64Of(rules.places), table: base64Of(rules.table) })
    await writeFile(`${file}.new`, text)
      .then(() => rename(`${file}.new`, file))
      .catch((cause: unknown) => console.warn("Compiled rules were not kept", cause))
    return rules
  }
}
