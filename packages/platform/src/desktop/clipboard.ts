/*
 * Writes text or a picture to the clipboard through the host of the first window whose host is
 * open; without one, the promise rejects.
 */
import type { HostArgs, HostFunctionName } from "../host/host-functions.ts"
import type { Windows } from "../window/windows.ts"

const writeInWindow = async <Name extends `clipboard.${string}` & HostFunctionName>(
  windows: Windows,
  name: Name,
  content: HostArgs<Name>,
): Promise<void> => {
  // A window can lack a host or have a closed one; both are passed over.
  const host = windows.all.find((window) => window.host && !window.host.isClosed)?.host
  if (host === undefined) throw new Error("The clipboard needs a window")
  await host.call(name, content)
}

export const writeText = (windows: Windows, text: string): Promise<void> =>
  writeInWindow(windows, "clipboard.writeText", { text })

export const writePicture = (windows: Windows, png: Uint8Array): Promise<void> =>
  writeInWindow(windows, "clipboard.writePicture", { png: Buffer.from(png).toString("base64") })
