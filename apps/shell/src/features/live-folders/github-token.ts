import { execFile } from "node:child_process"
import { delimiter } from "node:path"
import { Effect } from "effect"

/** Where the command-line tool lies when the browser wasn't started from a terminal. */
const USUAL_FOLDERS = ["/opt/homebrew/bin", "/usr/local/bin", "/usr/bin", "/bin"]
const PATIENCE_MS = 10_000

/** The token that the user signed in with; an empty text when there is none. Nothing may log it. */
export const findGitHubToken = (environment: NodeJS.ProcessEnv = process.env): Effect.Effect<string> =>
  Effect.suspend(() => {
    const given = environment.GH_TOKEN || environment.GITHUB_TOKEN
    if (given) return Effect.succeed(given)
    const PATH = [...(environment.PATH ?? "").split(delimiter), ...USUAL_FOLDERS].filter(Boolean).join(delimiter)
    return Effect.callback<string>((resume) => {
      const tool = execFile(
        "gh",
        ["auth", "token"],
        { env: { ...environment, PATH }, timeout: PATIENCE_MS },
        (failure, output) => resume(Effect.succeed(failure ? "" : output.trim())),
      )
      return Effect.sync(() => tool.kill())
    })
  })
