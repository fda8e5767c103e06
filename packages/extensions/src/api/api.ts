import type { ScriptSource } from "../content/page-script.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { CallerTabs } from "../gate/caller-tabs.ts"
import type { OwnDocument } from "../gate/own-document.ts"
import type { Part } from "../gate/part.ts"
import type { SiteData } from "../gate/site-data.ts"
import type { ArgumentsOf, FunctionName } from "./arguments.ts"

/** What an extension runs in pages. */
interface CallerScripts {
  /** The text of files, one after the other. */
  readonly read: (files?: ReadonlyArray<string>) => Promise<string>
  readonly readEach: (sources: ReadonlyArray<ScriptSource>) => Promise<ReadonlyArray<string>>
  /** The text that runs a function in a page. */
  readonly callOf: (func: string, args: ReadonlyArray<unknown>) => string
  /** Others are registered than before. */
  readonly changed: () => Promise<void>
}

/** Who calls, with all that it reaches of the browser's pages and of what the profile keeps of sites. */
export interface Caller {
  readonly extension: LoadedExtension
  /** The address of the calling document or worker. */
  readonly url: string | undefined
  /** Its part in a web page, when that calls. */
  readonly content: Part | undefined
  /** The extension's own document in a tab, when that calls. */
  readonly document: OwnDocument | undefined
  /** Chromium says that the user's click or key led to the call. */
  readonly isByUser: boolean
  readonly tabs: CallerTabs
  readonly data: SiteData
  readonly scripts: CallerScripts
}

/** What is thrown reaches the extension with its text, as its own mistakes do. */
export type ApiFunctions = {
  readonly [Name in FunctionName]?: (caller: Caller, ...args: ArgumentsOf<Name>) => unknown
}
