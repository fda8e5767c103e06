import { createHash } from "node:crypto"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { type QuarnPilot, quarnPilots } from "@ferrune/protocol"
import { type QuarnFiles, quarnDocument } from "./quarn-document.ts"

const VERSION_LENGTH = 8

/** Finds the offline pages that are still as they were built, with their icons. */
export const checkPages = (files: QuarnFiles) => {
  const answer = quarnDocument(files)

  /** Fails for any other id, and when a file has changed. */
  const verified = async (id: string): Promise<QuarnPilot> => {
    const pilot = quarnPilots.find((candidate) => candidate.id === id)
    if (pilot === undefined) throw new Error("Unknown module")
    const icon = await readFile(join(files.folder, `${id}.png`)).catch(() => "")
    const isSame = createHash("sha256").update(icon).digest("hex") === files.digests[`${id}.png`]
    if (!isSame || !(await answer({ url: pilot.url, method: "GET" })).ok) throw new Error("Changed module")
    return pilot
  }

  const versionOf = (id: string) => files.digests[`${id}.html`]?.slice(0, VERSION_LENGTH) ?? ""

  return {
    answer,
    verified,
    /** Every page with its version, which is empty for one that can't be opened. */
    catalogue: () =>
      Promise.all(
        quarnPilots.map(async ({ id }) => ({
          id,
          version: await verified(id).then(
            () => versionOf(id),
            () => "",
          ),
        })),
      ),
  }
}
