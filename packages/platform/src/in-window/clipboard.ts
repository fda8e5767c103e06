/*
 * Lets the main process read and write the clipboard's text through this window's
 * `navigator.clipboard`, and write a PNG that arrives as Base64.
 */
import { register } from "./registry.ts"

const writePicture = ({ png }: { png: string }): Promise<void> =>
  navigator.clipboard.write([
    new ClipboardItem({ "image/png": new Blob([Uint8Array.fromBase64(png)], { type: "image/png" }) }),
  ])

export const functions = register({
  "clipboard.writeText": ({ text }: { text: string }) => navigator.clipboard.writeText(text),
  "clipboard.readText": () => navigator.clipboard.readText(),
  "clipboard.writePicture": writePicture,
})
