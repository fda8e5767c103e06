import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { type AgentSites, agentSitesIn } from "@ferrune/control"
import { Effect, Option } from "effect"
import { isMissing } from "../../core/storage/disk.ts"

const NAME = "agent-sites.json"

/** The sites that the user listed for agents, in a file that they write themselves. */
export const readAgentSites = (folder: string): Effect.Effect<AgentSites> =>
  Effect.tryPromise(() => readFile(join(folder, NAME), "utf8")).pipe(
    Effect.map(agentSitesIn),
    Effect.catch(({ cause }) => Effect.succeed(isMissing(cause) ? Option.some({}) : Option.none())),
    Effect.flatMap((sites) =>
      Option.isSome(sites) ? Effect.succeed(sites.value) : Effect.as(Effect.logWarning(`${NAME} can't be read`), {}),
    ),
  )
