import {
  type AgentSites,
  type ControlError,
  fail,
  isPasswordManager,
  sensitiveHost,
  sensitiveWithin,
} from "@ferrune/control"
import type { Desktop, HostWindow } from "@ferrune/engine"
import { Clock, Context, Deferred, Effect, Semaphore } from "effect"
import type { MayRead } from "../driving/may-read.ts"

const ASK_TIMEOUT_MS = 60_000
/** Who has just refused may be on the way to Stop, which no question may hide then. */
const RESTS_MS = 2_000
const [DENY, ALLOW_ONCE, ALLOW] = [0, 1, 2]

export interface Question {
  /** Allow Until Stopped answers every later question of the same kind. */
  readonly kind: string
  readonly message: string
  readonly detail: string
  /** It is asked each time, whatever was allowed before. */
  readonly onceOnly?: boolean
}

/** A question about a page, which tells whose page it is. */
export interface PageQuestion extends Omit<Question, "detail"> {
  readonly detail: (site: string) => string
}

/** What the user has allowed once or refused in the request under way, which may come to the same questions again. */
export const Answers = Context.Reference<Map<string, boolean> | undefined>("vesk/Answers", {
  defaultValue: () => undefined,
})

interface ApprovalsOptions {
  readonly ask: Desktop["Service"]["ask"]
  readonly window: HostWindow
  readonly readSites: Effect.Effect<AgentSites>
  /** The extension that a page or frame belongs to. */
  readonly extensionAt: (url: string) => string | undefined
}

export type Approvals = ReturnType<typeof makeApprovals>

const boxOf = ({ message, detail, onceOnly }: Question) => ({
  kind: "Question" as const,
  message,
  detail: `${detail}

An agent connected over Vesk's control socket is asking.${onceOnly ? "" : " Allow Until Stopped allows it for every agent until you press Stop."} Unanswered, this is refused in a minute.`,
  buttons: ["Deny", "Allow Once", ...(onceOnly ? [] : ["Allow Until Stopped"])],
  defaultButton: DENY,
  cancelButton: DENY,
})

/** Asks the user before an agent does what may cost money, secrets or work. */
export const makeApprovals = ({ ask, window, readSites, extensionAt }: ApprovalsOptions) => {
  const grants = new Set<string>()

  /** For each kind of question: frames of the same site wait for one answer, and nothing else does. */
  const turns = new Map<string, Semaphore.Semaphore>()
  const inTurn = ({ kind }: Question) => {
    const turn = turns.get(kind) ?? Semaphore.makeUnsafe(1)
    turns.set(kind, turn)
    return turn.withPermit
  }

  let restsUntil = 0
  /** Other questions that wait for the user come again after the rest. */
  let refusal = Deferred.makeUnsafe<"Again">()

  let stop = Deferred.makeUnsafe<void>()

  const refuse = ({ message }: Question) => Effect.fail(fail("Denied", `The user did not allow this: ${message}`))

  /** It would get the rest of what the user is typing. */
  const askAtRest = Effect.fnUntraced(function* (question: Question) {
    yield* Effect.promise(async () => window.whenKeysRest?.())
    void window.bringBack()
    const shown = Deferred.makeUnsafe<void>()
    const onShown = () => void Deferred.doneUnsafe(shown, Effect.void)
    const unanswered = Effect.andThen(
      Deferred.await(shown),
      Effect.delay(Effect.succeed("Unanswered" as const), ASK_TIMEOUT_MS),
    )
    return yield* Effect.raceFirst(ask(window, { ...boxOf(question), onShown }), unanswered)
  })

  const askOnce = Effect.fnUntraced(function* (question: Question) {
    yield* Effect.sleep(Math.max(0, restsUntil - (yield* Clock.currentTimeMillis)))
    return yield* Effect.raceFirst(askAtRest(question), Deferred.await(refusal))
  })

  const show = Effect.fnUntraced(function* (question: Question): Effect.fn.Return<void, ControlError> {
    let button = yield* askOnce(question)
    while (button === "Again") button = yield* askOnce(question)
    if (button === ALLOW) grants.add(question.kind)
    if (button === ALLOW || button === ALLOW_ONCE) return
    if (button === "Unanswered") return yield* refuse(question)
    restsUntil = (yield* Clock.currentTimeMillis) + RESTS_MS
    const refused = refusal
    refusal = Deferred.makeUnsafe()
    Deferred.doneUnsafe(refused, Effect.succeed("Again"))
    return yield* refuse(question)
  })

  const textOf = ({ message, detail }: Question) => `${message}\n${detail}`

  /** Nothing where the user still has to answer. */
  const answerTo = (question: Question) =>
    Effect.map(Answers, (answers) => grants.has(question.kind) || answers?.get(textOf(question)))

  const settle = Effect.fnUntraced(function* (question: Question): Effect.fn.Return<void, ControlError> {
    if (question.onceOnly) return yield* show(question)
    const known = yield* answerTo(question)
    if (known !== undefined) return known ? undefined : yield* refuse(question)
    const answers = yield* Answers
    const note = (isAllowed: boolean) => Effect.sync(() => answers?.set(textOf(question), isAllowed))
    yield* Effect.tapError(Effect.tap(show(question), note(true)), () => note(false))
  })

  /** Stop also takes back what is asked for no request, such as a download. */
  const approve = (question: Question): Effect.Effect<void, ControlError> =>
    Effect.suspend(() => Effect.raceFirst(settle(question), Effect.andThen(Deferred.await(stop), refuse(question))))

  const siteQuestion = (host: string): Question => ({
    kind: `site:${host}`,
    message: `Let an agent use ${host}?`,
    detail: `${host} is a site where agents ask first: banking, payments, passwords or account security. The list is in agent-sites.json in the profile.`,
  })

  /** What an extension shows may be the user's passwords, wherever it shows it. */
  const extensionQuestion = (id: string | undefined): Question | undefined =>
    id !== undefined && isPasswordManager(id)
      ? {
          kind: `site:extension:${id}`,
          message: "Let an agent open your password manager?",
          detail: "Its popup shows and fills your saved passwords.",
        }
      : undefined

  /** What agents must ask before they use what has that address. */
  const questionAt = (url: string) =>
    Effect.map(readSites, (sites) => {
      const host = sensitiveHost(url, sites)
      return host === undefined ? extensionQuestion(extensionAt(url)) : siteQuestion(host)
    })
  const approveAny = (question: Question | undefined) => (question === undefined ? Effect.void : approve(question))

  const guardSite = (url: string) => Effect.flatMap(questionAt(url), approveAny)

  /** For what reaches the host's subdomains too. */
  const guardDomain = (host: string) =>
    Effect.flatMap(readSites, (sites) =>
      Effect.forEach(sensitiveWithin(host, sites), (site) => approve(siteQuestion(site)), { discard: true }),
    )

  const mayRead: MayRead = Effect.fnUntraced(function* (url, asks = true) {
    const question = yield* questionAt(url)
    if (question === undefined || (yield* answerTo(question))) return true
    if (!asks) return false
    return yield* inTurn(question)(Effect.match(approve(question), { onSuccess: () => true, onFailure: () => false }))
  })

  const guardExtension = (id: string | undefined) => approveAny(extensionQuestion(id))

  /** For Stop, which the user has reached by then. */
  const forgetGrants = () => {
    grants.clear()
    restsUntil = 0
    Deferred.doneUnsafe(stop, Effect.void)
    stop = Deferred.makeUnsafe()
  }

  return { approve, guardSite, guardDomain, guardExtension, mayRead, forgetGrants }
}
