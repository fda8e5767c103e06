import { command } from "@ferrune/interface/runtime"
import type { ActionId, ShellCommand } from "@ferrune/protocol"
import { ShellBridge } from "./shell-bridge.ts"

const SendShellCommand = command("shell/SendShellCommand", {
  run: ({ command }: { readonly command: ShellCommand }) => ShellBridge.sendNow(command),
})

/** Sends from inside the caller's own event handler, before any update and drawing: for gestures that change no model. */
export const order = ShellBridge.sendNow
/** The same for one of the user's named actions. */
export const act = (id: ActionId): void => order({ _tag: "RunAction", id })

export const sendCommand = (command: ShellCommand) => SendShellCommand({ command })
export const sendAction = (id: ActionId) => sendCommand({ _tag: "RunAction", id })
export const sendCloseOverlay = sendCommand({ _tag: "CloseOverlay" })
export const sendFinishedOverlayExit = sendCommand({ _tag: "FinishedOverlayExit" })

/** Defines a wait. Starting it again replaces the one that runs. */
export const wait = (name: string) =>
  command(name, {
    mode: "replace",
    run: ({ millis }: { readonly millis: number }, signal) =>
      new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, millis)
        signal.addEventListener("abort", () => {
          clearTimeout(timer)
          resolve()
        })
      }),
  })

const WaitForExit = wait("overlay/WaitForExit")
export const waitForExitThen = <Message>(millis: number, message: Message) => WaitForExit({ millis }, () => message)
