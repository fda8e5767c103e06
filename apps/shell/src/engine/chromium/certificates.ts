/*
 * Installs a function on the native certificates object that asks the caller's handler and runs
 * its answer as a fiber. The fibers sit in a set bound to the caller's scope, so closing that
 * scope interrupts unfinished answers.
 */
import type { CertificateHandlers } from "@ferrune/engine"
import type { Certificates, TrustQuestion } from "@ferrune/platform"
import { Effect, FiberSet } from "effect"
import { windows } from "./natives.ts"
import { safeAnswer } from "./safe-answer.ts"

/**
 * Answers untrusted server certificates until the caller's scope closes. For client certificates Chromium shows a choice
 * of its own.
 */
export const handleCertificates = (certificates: Certificates) =>
  Effect.fn("ChromiumEngine.handleCertificates")(function* (handlers: CertificateHandlers) {
    const run = yield* FiberSet.makeRuntimePromise()
    const question: TrustQuestion = (server, signal, window) => {
      const answer = handlers.untrusted({ ...server, window: window && windows.recordOf(window) })
      return answer && run(safeAnswer(answer, false, "A certificate question"), { signal })
    }
    certificates.question = question
    yield* Effect.addFinalizer(() =>
      Effect.sync(() => {
        // A later call may have installed its own function by now, and that one has to stay.
        if (certificates.question === question) certificates.question = undefined
      }),
    )
  })
