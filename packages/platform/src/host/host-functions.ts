/** What the main process can ask of a host document: each of its modules names its own functions. */
export type HostFunctions = typeof import("../in-window/appearance.ts").functions &
  typeof import("../in-window/boxes/boxes.ts").functions &
  typeof import("../in-window/clipboard.ts").functions &
  typeof import("../in-window/pages/extension-pages.ts").functions &
  typeof import("../in-window/file-chooser.ts").functions &
  typeof import("../in-window/pages/floating-video.ts").functions &
  typeof import("../in-window/pages/frames.ts").functions &
  typeof import("../in-window/boxes/hints.ts").functions &
  typeof import("../in-window/boxes/menus.ts").functions &
  typeof import("../in-window/pages/leaving-guests.ts").functions &
  typeof import("../in-window/pages/pages.ts").functions &
  typeof import("../in-window/pages/questions.ts").functions &
  typeof import("../in-window/rules/active-rules.ts").functions &
  typeof import("../in-window/rules/enforce.ts").functions &
  typeof import("../in-window/rules/policies.ts").functions &
  typeof import("../in-window/rules/watch-requests.ts").functions &
  typeof import("../in-window/screen.ts").functions &
  typeof import("../in-window/sessions.ts").functions &
  typeof import("../in-window/boxes/suggestions.ts").functions &
  typeof import("../in-window/pages/warm-frames.ts").functions &
  typeof import("../in-window/pages/whole-pages.ts").functions &
  typeof import("../in-window/pages/window-names.ts").functions &
  typeof import("../in-window/window.ts").functions &
  typeof import("../in-window/keyboard/guests.ts").functions &
  typeof import("../in-window/keyboard/lent-keyboard.ts").functions &
  typeof import("../in-window/keyboard/type-ahead.ts").functions

/**
 * Joining modules by intersection gives the union of their keys. A name used by two modules raises
 * no error here, but its function types are merged, so names must stay distinct.
 */
export type HostFunctionName = keyof HostFunctions
/** Those that need to be told nothing. */
export type PlainFunctionName = {
  /**
   * A function without parameters has undefined as its argument type, so it passes, as does one
   * whose first parameter is optional. The others become never, which vanishes from the union.
   */
  [Name in HostFunctionName]: undefined extends HostArgs<Name> ? Name : never
}[HostFunctionName]
/**
 * Only the first parameter counts, because a call carries a single argument value; whatever needs
 * more takes an object.
 */
export type HostArgs<Name extends HostFunctionName> = Parameters<HostFunctions[Name]>[0]
/**
 * The call waits for promises, so a function returning Promise<string> has the result string.
 */
export type HostResult<Name extends HostFunctionName> = Awaited<ReturnType<HostFunctions[Name]>>

/** The functions that are about one frame, which they get by its name. */
export type FrameFunctionName = {
  /**
   * The prefix is cut off: "pages.focus", which takes a frame, gives "focus", while "views.focus"
   * gives never. An optional argument also fails the test, since undefined has no frame.
   */
  [Name in HostFunctionName]: Name extends `pages.${infer Own}`
    ? HostArgs<Name> extends { readonly frame: string }
      ? Own
      : never
    : never
}[HostFunctionName]
