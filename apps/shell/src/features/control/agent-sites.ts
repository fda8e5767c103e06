import { type FSWatcher, watch } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { agentSitesIn } from "@ferrune/control"
import { Effect } from "effect"
import { isMissing } from "../../core/storage/disk.ts"

const NAME = "agent-sites.json"

/** The sites that the user listed for agents, in a file that they write themselves. */
export const readAgentSites = (folder: string) =>
  Effect.map(
    Effect.promise(() =>
      readFile(join(folder, NAME), "utf8").catch((cause: unknown) => (isMissing(cause) ? undefined : "")),
    ),
    agentSitesIn,
  )

/** Calls back whenever the file may have changed, for as long as the caller's scope lives. */
export const watchAgentSites = (folder: string, changed: () => void) =>
  Effect.acquireRelease(
    Effect.try((): FSWatcher => watch(folder, (_, name) => name === NAME && changed()).on("error", () => {})),
    (watcher) => Effect.sync(() => watcher.close()),
  ).pipe(Effect.catch((cause) => Effect.logWarning(`Nobody notices when ${NAME} changes`, cause)))
