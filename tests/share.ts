import { afterAll, afterEach, beforeAll } from "vitest"
import { DrivenBrowser } from "./driver.ts"
import { eventually } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { userOf } from "./user.ts"

/** Chromium shows it over the whole window, and closes it with the page only. */
const closePrintPreviews = async (browser: DrivenBrowser): Promise<void> => {
  const ask = (method: string, parameters: object) => browser.ask({ _tag: "Input", method, parameters })
  const { targetInfos } = (await ask("Target.getTargets", { filter: [{}] })) as {
    readonly targetInfos: ReadonlyArray<{ readonly targetId: string; readonly url: string }>
  }
  for (const { targetId, url } of targetInfos)
    if (url.startsWith("chrome://print")) await ask("Target.closeTarget", { targetId })
}

/** Ends what lies over the pages or has the keyboard: a page that prints, an agent at work, questions, and what is open. */
const endWhatIsLeft = async (browser: DrivenBrowser): Promise<void> => {
  if ((await browser.state()).agent.clients > 0) await browser.send({ _tag: "StopAgents" })
  await closePrintPreviews(browser)
  while (await questionsOf(() => browser).isAsked()) await userOf(() => browser).press("Escape")
  await browser.send({ _tag: "CloseOverlay" })
  await browser.until("nothing is left", ({ overlay, agent }) => overlay === null && agent.clients === 0)
  // While it leaves, it still takes clicks.
  await eventually(() => browser.run(`document.querySelector(".layer")`, "Overlay"), null)
}

/**
 * Sets up what the tests of a file share. What a test leaves open ends with it. One that failed may have left anything, so the
 * next test, or its own next try, gets it all anew.
 */
export const share = (setUp: () => Promise<void>, tearDown: () => Promise<void>): void => {
  beforeAll(setUp)
  afterEach(async ({ task }) => {
    if (task.result?.state !== "fail") await Promise.all([...DrivenBrowser.running].map(endWhatIsLeft))
    else {
      await tearDown()
      await setUp()
    }
  })
  afterAll(tearDown)
}
