/** What the main process can ask of a host document: each of its modules names its own functions. */
export type HostFunctions = typeof import("./document/appearance.ts").functions &
  typeof import("./document/boxes.ts").functions &
  typeof import("./document/clipboard.ts").functions &
  typeof import("./document/extension-pages.ts").functions &
  typeof import("./document/file-chooser.ts").functions &
  typeof import("./document/floating-video.ts").functions &
  typeof import("./document/frames.ts").functions &
  typeof import("./document/hints.ts").functions &
  typeof import("./document/menus.ts").functions &
  typeof import("./document/pages.ts").functions &
  typeof import("./document/rules/active-rules.ts").functions &
  typeof import("./document/rules/enforce.ts").functions &
  typeof import("./document/rules/watch-requests.ts").functions &
  typeof import("./document/screen.ts").functions &
  typeof import("./document/sessions.ts").functions &
  typeof import("./document/suggestions.ts").functions &
  typeof import("./document/warm-frames.ts").functions &
  typeof import("./document/whole-pages.ts").functions &
  typeof import("./document/window.ts").functions &
  typeof import("../keyboard/document/lent-keyboard.ts").functions &
  typeof import("../keyboard/document/type-ahead.ts").functions

export type HostFunctionName = keyof HostFunctions
/** Those that need to be told nothing. */
export type PlainFunctionName = {
  [Name in HostFunctionName]: undefined extends HostArgs<Name> ? Name : never
}[HostFunctionName]
export type HostArgs<Name extends HostFunctionName> = Parameters<HostFunctions[Name]>[0]
export type HostResult<Name extends HostFunctionName> = Awaited<ReturnType<HostFunctions[Name]>>

/** The functions that are about one frame, which they get by its name. */
export type FrameFunctionName = {
  [Name in HostFunctionName]: Name extends `pages.${infer Own}`
    ? HostArgs<Name> extends { readonly frame: string }
      ? Own
      : never
    : never
}[HostFunctionName]
