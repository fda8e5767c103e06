/*
 * Answers the calls by which an extension's contexts listen, start and manage the extension.
 * `events.listen` records names on the content part or else on the extension. The shared `framed`
 * set remembers who has a listening page in a web page, so that `runtime.started` can tell
 * contexts that start after the `Framed` message went out.
 */
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { PartitionContext } from "../gate/partition-context.ts"
import { NATIVE, words } from "../shared/api-table.ts"
import type { Started } from "../shared/sent.ts"
import type { ApiFunctions } from "./api.ts"
import { hearStorage, isStorageHeard } from "./storage.ts"

/** Those with a page of their own that listens to messages in a frame of a web page. */
const framed = new WeakSet<LoadedExtension>()

export const runtimeApi = ({ handlers, reload, runInBrowser }: PartitionContext): ApiFunctions => ({
  "events.listen": ({ extension, content }, ...names: ReadonlyArray<string>) => {
    if (content) content.listen(names)
    else extension.listen(names)
    // The set is filled before the message goes, so an extension is told once however many such
    // pages listen. Being weak, it keeps no extension alive.
    if (content?.isOwnPage && names.includes("runtime.onMessage") && !framed.has(extension)) {
      framed.add(extension)
      void extension.send({ _tag: "Framed" }).catch(() => {})
    }
    // The extension's own contexts have Chromium's event.
    if (content && names.some((name) => name.startsWith("storage."))) void hearStorage(extension)
  },
  "runtime.started": ({ extension }): Started => ({
    isStorageHeard: isStorageHeard(extension),
    isFramed: framed.has(extension),
  }),
  "native.run": async ({ extension }, path: string, args: ReadonlyArray<unknown>) => {
    const [found] = NATIVE.filter(({ space, functions }) =>
      words(functions).some((name) => `${space}.${name}` === path),
    )
    // An entry without `needs` is open to every extension. With `needs`, one held permission is
    // enough.
    if (found === undefined || found.needs?.some((permission) => extension.has(permission)) === false)
      throw new Error(`${path} is not available`)
    return (await extension.send({ _tag: "Run", path, args }))?.value
  },
  "i18n.detectLanguage": (_, text: string) => runInBrowser("i18n.detectLanguage", [String(text)]),
  "runtime.openOptionsPage": ({ extension, tabs }) => {
    const { options_page: page, options_ui: inner } = extension.manifest
    // The page in `options_ui` goes before `options_page` when a manifest has both.
    const path = inner?.page ?? page
    if (path === undefined) throw new Error("Could not create an options page.")
    const address = new URL(path, `${extension.origin}/`).href
    // A tab that already shows the page is selected instead of opening a second one.
    const open = tabs.showing(address)
    if (open) open.select()
    else tabs.open(address, true)
  },
  "runtime.setUninstallURL": ({ extension }, url: string) => {
    // An address that can't be parsed gives null, whose missing protocol becomes an empty string
    // and fails the test. An empty address skips the test and is stored.
    if (url !== "" && !/^https?:/.test(URL.parse(url)?.protocol ?? "")) throw new Error(`Invalid URL: "${url}".`)
    extension.kept.change({ farewell: url })
  },
  "runtime.requestUpdateCheck": ({ extension }) =>
    handlers.checkForUpdate(extension).catch(() => ({ status: "no_update" })),
  "runtime.reload": ({ extension }) => void reload(extension).catch((cause: unknown) => console.warn(cause)),
})
