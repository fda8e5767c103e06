/*
 * Requires a handler for each command tag, typed with that command's own fields.
 */
import type { ShellCommand } from "@ferrune/protocol"

type Tag = ShellCommand["_tag"]

/** What each command does. */
export type Handlers = {
  readonly [Name in Tag]: (command: Extract<ShellCommand, { readonly _tag: Name }>) => void
}
