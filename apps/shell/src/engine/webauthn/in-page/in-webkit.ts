/*
 * Serves key requests by posting them to the `securityKey` message handler, as soon as it loads.
 */
import { type Replace, serveKeys } from "./serve-keys.ts"

/** Hands on what a page asks, and answers it. */
declare const webkit: {
  readonly messageHandlers: { readonly securityKey: { readonly postMessage: (request: string) => Promise<string> } }
}

const replace: Replace = (holder, name, run) => {
  const native = Reflect.get(holder, name)
  const own = {
    // A method, not an arrow function, so that `this` is the object the page called it on.
    [name](this: unknown, ...args: ReadonlyArray<unknown>) {
      return run(native, this, args)
    },
  }
  Reflect.set(holder, name, own[name])
}

serveKeys((request) => webkit.messageHandlers.securityKey.postMessage(request), replace)
