/*
 * Links the bundled tool into a folder where shells find commands, first with the user's own
 * rights and then, if that fails, through osascript as an administrator. The installer refuses
 * early when the binary's place won't last or the binary is absent, and then decides from what is
 * already at the link's path. After the script it reads the link again, and that reading decides
 * success, not the printed text. Printed text serves only to tell a cancellation from a failure
 * and to explain the latter.
 */
import { execFile } from "node:child_process"
import { access, lstat, readlink, symlink, unlink } from "node:fs/promises"
import { Effect, Schema } from "effect"

export const CLI_LINK = "/usr/local/bin/vesk"

export class CliInstallFailed extends Schema.TaggedError<CliInstallFailed>()("CliInstallFailed", {
  /** For the user. */
  message: Schema.String,
}) {}

/** The user closed the system's question for an administrator. */
export class CliInstallCancelled extends Schema.TaggedError<CliInstallCancelled>()("CliInstallCancelled", {}) {}

type LinkState =
  { readonly _tag: "Linked"; readonly target: string } | { readonly _tag: "Missing" } | { readonly _tag: "Other" }

type RunScript = (args: ReadonlyArray<string>) => Promise<string>

interface ToolOptions {
  readonly link?: string
  /** Runs macOS's own scripts and gives all that they print. */
  readonly runScript?: RunScript
}

/**
 * Looked for in the script's printed text, since the runner gives back no exit code.
 */
const USER_CANCELLED = "(-128)"

/**
 * Gives the reason not to link, or undefined when there is none. A link to a mounted image or a
 * translocated copy would dangle once that path is gone.
 */
export const unlinkableReason = (binary: string): string | undefined => {
  if (binary.startsWith("/Volumes/")) return "Vesk is running from its disk image. Move Vesk to Applications first."
  return binary.includes("/AppTranslocation/")
    ? "macOS is running Vesk from a temporary place. Move Vesk to Applications, open it from there, and try again."
    : undefined
}

/** The tool inside some copy of the application, which may take its place. */
const isBundledCli = (path: string): boolean => path.endsWith(".app/Contents/Resources/vesk")

/**
 * Only a missing entry or a link to some copy's bundled tool gives way. With the binary
 * /A.app/Contents/Resources/vesk, a link to /B.app/Contents/Resources/vesk is replaced, while one
 * to /usr/bin/ls is refused.
 */
export const linkPlan = (state: LinkState, binary: string): "Link" | "Done" | "Refuse" => {
  if (state._tag === "Missing") return "Link"
  if (state._tag === "Other") return "Refuse"
  if (state.target === binary) return "Done"
  return isBundledCli(state.target) ? "Link" : "Refuse"
}

const readLink = (link: string): Effect.Effect<LinkState> =>
  Effect.promise(async () => {
    try {
      // lstat looks at the link itself; stat would follow it and report a dangling link as
      // missing.
      const status = await lstat(link)
      return status.isSymbolicLink() ? { _tag: "Linked", target: await readlink(link) } : { _tag: "Other" }
    } catch (cause) {
      // Errors other than "not there", such as a folder that can't be searched, count as something
      // else in the way, so the plan becomes "Refuse".
      return (cause as NodeJS.ErrnoException).code === "ENOENT" ? { _tag: "Missing" } : { _tag: "Other" }
    }
  })

/**
 * Never rejects: a failed run resolves with what it printed, or with the error's own message if it
 * printed nothing.
 */
const runOsascript: RunScript = (args) =>
  new Promise((resolve) => {
    execFile("osascript", [...args], (failure, output, errors) =>
      resolve(output + errors || (failure ? failure.message : "")),
    )
  })

/** The path comes as an argument and is quoted there, never pasted into the shell's line. */
const linkingScript = (link: string, binary: string): ReadonlyArray<string> => {
  const folder = link.slice(0, link.lastIndexOf("/"))
  // The folder may not exist yet, hence mkdir. With -n, ln replaces an old link that points to a
  // folder instead of creating the new one inside that folder.
  const line = `do shell script "mkdir -p ${folder} && ln -sfn " & quoted form of item 1 of argv & " ${link}"`
  const rights = 'with prompt "Vesk wants to install the vesk command line tool." with administrator privileges'
  // What follows the -e parts reaches the "on run argv" handler, so the binary is item 1 there.
  return ["-e", "on run argv", "-e", `${line} ${rights}`, "-e", "end run", binary]
}

/** Makes the command line tool that comes with the application one of the user's commands. */
export const installTool = Effect.fn("CommandLineTool.install")(function* (
  binary: string,
  { link = CLI_LINK, runScript = runOsascript }: ToolOptions = {},
) {
  const reason = unlinkableReason(binary)
  if (reason !== undefined) return yield* new CliInstallFailed({ message: reason })
  const isThere = yield* Effect.promise(() =>
    access(binary).then(
      () => true,
      () => false,
    ),
  )
  if (!isThere) return yield* new CliInstallFailed({ message: "This copy of Vesk does not include the vesk command." })

  const before = yield* readLink(link)
  const plan = linkPlan(before, binary)
  if (plan === "Done") return
  if (plan === "Refuse") {
    const message = `Something else is already installed at ${link}. Remove it and try again.`
    return yield* new CliInstallFailed({ message })
  }

  // Taking the exit as a value lets a failure, such as missing write rights, go on to the
  // administrator's script.
  const linked = yield* Effect.exit(
    Effect.tryPromise(async () => {
      // symlink doesn't overwrite, so the old link has to go first.
      if (before._tag === "Linked") await unlink(link)
      await symlink(binary, link)
    }),
  )
  if (linked._tag === "Success") return
  const output = yield* Effect.promise(() => runScript(linkingScript(link, binary)))
  const after = yield* readLink(link)
  // Checked before the output, because a script that made the link may still print warnings.
  if (after._tag === "Linked" && after.target === binary) return
  if (output.includes(USER_CANCELLED)) return yield* new CliInstallCancelled()
  const told = output.trim()
  const message = told === "" ? "macOS did not make the link." : `macOS did not make the link: ${told}`
  return yield* new CliInstallFailed({ message })
})
