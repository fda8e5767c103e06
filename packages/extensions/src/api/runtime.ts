import type { PartitionContext } from "../gate/partition-context.ts"
import type { ApiFunctions } from "./api.ts"
import { hearStorage, isStorageHeard } from "./storage.ts"

export const runtimeApi = ({ handlers, reload, runInBrowser }: PartitionContext): ApiFunctions => ({
  "events.listen": ({ extension, content }, ...names: ReadonlyArray<string>) => {
    if (content) content.listen(names)
    else extension.listen(names)
    // The extension's own contexts have Chromium's event.
    if (content && names.some((name) => name.startsWith("storage."))) void hearStorage(extension)
  },
  /** Gives whether content scripts wait for changes in the storage. */
  "runtime.started": ({ extension }) => isStorageHeard(extension),
  "i18n.detectLanguage": (_, text: string) => runInBrowser("i18n.detectLanguage", [String(text)]),
  "runtime.openOptionsPage": ({ extension, tabs }) => {
    const { options_page: page, options_ui: inner } = extension.manifest
    const path = inner?.page ?? page
    if (path === undefined) throw new Error("Could not create an options page.")
    tabs.open(new URL(path, `${extension.origin}/`).href, true)
  },
  "runtime.setUninstallURL": ({ extension }, url: string) => {
    if (url !== "" && !/^https?:/.test(URL.parse(url)?.protocol ?? "")) throw new Error(`Invalid URL: "${url}".`)
    extension.kept.change({ farewell: url })
  },
  "runtime.requestUpdateCheck": ({ extension }) =>
    handlers.checkForUpdate(extension).catch(() => ({ status: "no_update" })),
  "runtime.reload": ({ extension }) => void reload(extension),
})
