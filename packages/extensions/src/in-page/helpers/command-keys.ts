/** Runs in the worker of an extension of ours, which Chromium gives the keys of another's commands. */

declare const HELPER: string

type Listen<Listener> = { readonly addListener: (listener: Listener) => void }
interface KeysChrome {
  readonly commands: {
    readonly getAll: () => Promise<ReadonlyArray<{ readonly name: string; readonly shortcut: string }>>
    readonly onCommand: Listen<(name: string) => void>
  }
  readonly runtime: {
    readonly sendMessage: (id: string, message: unknown) => Promise<unknown>
    readonly onMessageExternal: Listen<(message: unknown, sender: unknown, respond: (answer: true) => void) => void>
  }
}

const { commands, runtime } = (globalThis as unknown as { chrome: KeysChrome }).chrome
const tell = (name: string, args: ReadonlyArray<unknown>) => void runtime.sendMessage(HELPER, [name, args])

commands.onCommand.addListener((name) => tell("pressed", [name]))
// Whoever has the answer has heard of all keys that were pressed before.
runtime.onMessageExternal.addListener((_message, _sender, respond) => respond(true))
// Chromium keeps some keys for itself, or for another extension.
void commands.getAll().then((all) => tell("given", [all.flatMap(({ name, shortcut }) => (shortcut ? name : []))]))
