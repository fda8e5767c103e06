import type { NativePage, NativeSession } from "@ferrune/platform"
import type { LoadedExtension } from "./loaded-extension.ts"

const GRANTED = {
  geolocation: { permission: "geolocation" },
  camera: { permission: "media", mediaType: "video" },
  microphone: { permission: "media", mediaType: "audio" },
}

/**
 * What an extension's pages may use in the frame that shows them. Chromium asks nobody about them: there they have all that our
 * own windows may do, so what the user didn't grant stays closed.
 */
export const featuresFor = (
  extension: LoadedExtension,
  { handlers }: NativeSession,
  page: NativePage | undefined,
): ReadonlyArray<string> => {
  const url = `${extension.origin}/`
  const granted = Object.entries(GRANTED).filter(
    // An extension may also come with the permission for the location. What it calls the others is no permission at all.
    ([name, asked]) =>
      (name === "geolocation" && extension.has(name)) || (page && handlers.checkPermission?.({ page, url, ...asked })),
  )
  return [...(extension.has("clipboardRead") ? ["clipboard-read"] : []), ...granted.map(([name]) => name)]
}
