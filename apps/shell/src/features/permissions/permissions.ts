import type { Credentials, Desktop, HostWindow, Page, SignInRequest } from "@ferrune/engine"
import type { BrowserState, Overlay, SignInPrompt, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"
import type { RunFork } from "../../process/run-fork.ts"
import { makeCertificateTrust } from "./certificate-trust.ts"
import { makeChoosers } from "./choosers.ts"
import { makePermissionPrompts } from "./permission-prompts.ts"
import { makeSignIns } from "./sign-ins.ts"

export interface PermissionsOptions {
  readonly tabs: ReadonlyMap<TabId, TabRecord>
  readonly tabOf: (page: Page) => TabRecord | undefined
  /** The shown one. */
  readonly profile: () => ProfileRecord
  readonly overlay: () => Overlay["_tag"] | undefined
  readonly openOverlay: (next: Overlay, focus?: boolean) => void
  readonly closeOverlay: () => void
  readonly write: (path: string, text: string) => void
  readonly publish: () => void
  readonly tearingDown: () => boolean
  readonly runFork: RunFork
  readonly desktop: Desktop["Service"]
  readonly window: HostWindow
}

/** Everything that pages ask of the user, and what was answered. */
export const makePermissions = (options: PermissionsOptions) => {
  const { tabs, tabOf, profile, overlay, openOverlay, closeOverlay, publish, tearingDown } = options
  const signIns = makeSignIns()

  /** Brings up what the shown tab's page asks, and takes away what nobody asks any more. */
  const showNext = () => {
    if (tearingDown()) return
    const shown = profile().activeTabId
    const signsIn = shown !== null && signIns.first(shown) !== undefined
    const asks = shown !== null && permissions.prompts.first(shown) !== undefined
    const open = overlay()
    if (signsIn && (open === undefined || open === "PermissionPrompt")) openOverlay({ _tag: "SignIn" })
    else if (asks && open === undefined) openOverlay({ _tag: "PermissionPrompt" }, false)
    else if ((open === "SignIn" && !signsIn) || (open === "PermissionPrompt" && !asks)) closeOverlay()
    else publish()
  }

  const permissions = makePermissionPrompts(options, showNext)

  const signIn = ({ page, host, realm, proxy }: SignInRequest) => {
    const tab = tabOf(page)?.id
    if (tab === undefined) return Effect.succeed(undefined)
    return Effect.callback<Credentials | undefined>((resume) => {
      signIns.add({ tab, host, realm, proxy }, (username?: string, password?: string) =>
        resume(Effect.succeed(username === undefined || password === undefined ? undefined : { username, password })),
      )
      showNext()
    })
  }

  const signInOf = (tab: TabId): SignInPrompt | null => {
    const held = signIns.first(tab)
    return held === undefined ? null : { id: held.id, host: held.host, realm: held.realm, proxy: held.proxy }
  }

  return {
    ...permissions,
    ...makeCertificateTrust(options),
    ...makeChoosers(options),
    showNext,
    signIn,
    signIns,
    commands: {
      AnswerPermissionPrompt: ({ id, answer }) => permissions.answer(id, answer),
      AnswerSignIn: ({ id, credentials }) => {
        signIns.answer(id, credentials)
        showNext()
      },
    } satisfies Feature["commands"],
    state: (): Pick<BrowserState, "prompt" | "signIn"> => {
      const { activeTabId } = profile()
      const tab = activeTabId === null ? undefined : tabs.get(activeTabId)
      return tab ? { prompt: permissions.promptOf(tab), signIn: signInOf(tab.id) } : { prompt: null, signIn: null }
    },
  }
}

export type Permissions = ReturnType<typeof makePermissions>
