/*
 * Joins permission prompts, sign-ins, certificate questions and choosers into one service.
 * Permission requests and sign-ins are held per tab, and `showNext` picks the overlay for the
 * shown tab, so it has to run after each change to what is held. The commands carry the user's
 * answers back in, and `state` reports what the shown tab asks at the moment.
 */
import type { Credentials, SignInRequest } from "@ferrune/engine"
import type { BrowserState, SignInPrompt, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { makeCertificateTrust } from "./certificate-trust.ts"
import { makeChoosers } from "./choosers.ts"
import { makePermissionPrompts } from "./permission-prompts.ts"
import { makeSignIns } from "./sign-ins.ts"

export type Around = Pick<Cores, "desktop" | "overlays" | "profiles" | "runFork" | "tabs" | "window" | "write">

/** Everything that pages ask of the user, and what was answered. */
export const makePermissions = (browser: Around) => {
  const signIns = makeSignIns()

  /** Brings up what the shown tab's page asks, and takes away what it doesn't ask any more. */
  const showNext = () => {
    if (browser.window.tearingDown()) return
    const shown = browser.profiles.shown.activeTabId
    const signsIn = shown !== null && signIns.first(shown) !== undefined
    const asks = shown !== null && permissions.prompts.first(shown) !== undefined
    // A sign-in may take the place of a permission prompt, but neither pushes aside another
    // overlay. A prompt opens only when nothing else is shown, and closes once its tab asks
    // nothing. If the overlay can stay as it is, the state is still published, since the question
    // in it may have changed.
    const open = browser.overlays.shown?._tag
    if (signsIn && (open === undefined || open === "PermissionPrompt")) browser.overlays.open({ _tag: "SignIn" })
    else if (asks && open === undefined) browser.overlays.open({ _tag: "PermissionPrompt" }, false)
    else if ((open === "SignIn" && !signsIn) || (open === "PermissionPrompt" && !asks)) browser.overlays.close()
    else browser.window.publish()
  }

  // `showNext` reads this constant, so it must not run before this line is done.
  // `makePermissionPrompts` only keeps the function while it is being set up.
  const permissions = makePermissionPrompts(browser, showNext)

  const signIn = ({ page, host, realm, proxy }: SignInRequest) => {
    const tab = browser.tabs.idOf(page)
    // A page outside the tabs has nowhere to show the question and gets no credentials at once.
    if (tab === undefined) return Effect.succeed(undefined)
    return Effect.callback<Credentials | undefined>((resume) => {
      // Only undefined means cancelled; an empty password is passed on as a real one.
      signIns.add({ tab, host, realm, proxy }, (username?: string, password?: string) =>
        resume(Effect.succeed(username === undefined || password === undefined ? undefined : { username, password })),
      )
      showNext()
    })
  }

  const signInOf = (tab: TabId): SignInPrompt | null => {
    const held = signIns.first(tab)
    // Copies the fields one by one, so that the callback held with the request stays out of the
    // state.
    return held === undefined ? null : { id: held.id, host: held.host, realm: held.realm, proxy: held.proxy }
  }

  return {
    ...permissions,
    ...makeCertificateTrust(browser),
    ...makeChoosers(browser),
    showNext,
    signIn,
    signIns,
    commands: {
      AnswerPermissionPrompt: ({ id, answer }) => permissions.answer(id, answer),
      AnswerSignIn: ({ id, credentials }) => {
        // `signIns` doesn't know of the overlays, so the next question is brought up here;
        // `permissions.answer` sees to that itself.
        signIns.answer(id, credentials)
        showNext()
      },
    } satisfies Feature["commands"],
    state: (): Pick<BrowserState, "prompt" | "signIn"> => {
      const { activeTabId } = browser.profiles.shown
      const tab = activeTabId === null ? undefined : browser.tabs.get(activeTabId)
      return tab ? { prompt: permissions.promptOf(tab), signIn: signInOf(tab.id) } : { prompt: null, signIn: null }
    },
  }
}

export type Permissions = ReturnType<typeof makePermissions>
