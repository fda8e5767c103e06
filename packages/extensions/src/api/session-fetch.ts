/*
 * Makes a request on an extension's behalf with the profile's cookies and the extension's own
 * rules applied. The rules judge the address first, then `mayRequest` judges again for each step
 * handed to it and edits that step's headers. The latest verdict stays in `judged`, which later
 * edits the answer's headers too. Bodies travel as base64 in both directions.
 */
import type { FetchStep } from "@ferrune/engine"
import type { JudgeOwn } from "../rules/rules-api.ts"
import { type FetchedAnswer, type LeftOpenSites, REDIRECT_KEPT, type SentFetch } from "../shared/session-fetch.ts"
import type { ApiFunctions } from "./api.ts"

const MOST_BYTES = 40_000_000

/** No script may say these: only rules change them. */
const NOT_FOR_SCRIPTS =
  /^(accept-(charset|encoding)|access-control-request-.*|connection|content-length|cookie2?|date|dnt|expect|host|keep-alive|origin|referer|te|trailer|transfer-encoding|upgrade|user-agent|via|(proxy|sec)-.*)$/i

/** Chromium has all extensions in a session of its own, without the profile's logins, and applies no rules of theirs. */
export const sessionFetchApi = (judgeOwn: JudgeOwn): ApiFunctions => ({
  /** Nothing when the request needs nothing of the profile's, or the extension may not have it. */
  "session.fetch": async (
    { extension, data, content, tabs },
    request: SentFetch,
  ): Promise<FetchedAnswer | LeftOpenSites | undefined> => {
    const { url, method, headers, body, credentials, redirect } = request
    const page = tabs.own()?.id
    let judged = await judgeOwn(extension, { url, method, page })
    if (judged?.isBlocked) throw new Error("A rule blocks the request")
    if (!extension.reaches(url)) return undefined
    const isOpen = credentials === "omit"
    const mayChange = credentials === "include" || !/^(GET|HEAD)$/.test(method)
    // Without `content`, omitting credentials makes a request plain whatever its method. Otherwise
    // it has to be a GET or HEAD that doesn't include credentials, to a site that the extension
    // reaches natively.
    const isPlain = content === undefined && (isOpen || (!mayChange && extension.reachesNatively(url)))
    if (judged === undefined && isPlain && (isOpen || (await data.cookiesFor(url)) === "")) return undefined

    const mayRequest = async (step: FetchStep): Promise<boolean> => {
      judged = await judgeOwn(extension, { url: step.url, method: step.method, page })
      const changesCookies = judged?.changesCookies === true
      const cookies = changesCookies && !isOpen ? await data.cookiesFor(step.url) : ""
      // The profile's cookies go in before the rules edit the headers, so that a rule has them
      // there to alter.
      if (cookies !== "") step.headers.set("cookie", cookies)
      judged?.changeRequest(step.headers)
      // Where none are named, Chromium sends those of the profile.
      if ((isOpen || changesCookies) && !step.headers.has("cookie")) step.headers.set("cookie", "")
      return judged?.isBlocked !== true
    }
    const response = await data.fetch(url, {
      method,
      headers: {
        ...Object.fromEntries(Object.entries(headers).filter(([name]) => !NOT_FOR_SCRIPTS.test(name))),
        ...(/^(GET|HEAD)$/.test(method) ? {} : { origin: extension.origin }),
        "sec-fetch-dest": "empty",
        "sec-fetch-mode": "cors",
        "sec-fetch-site": "none",
      },
      ...(body === undefined ? {} : { body: Buffer.from(body, "base64") }),
      redirect: redirect === "follow" ? "follow" : "error",
      cached: true,
      maxBytes: MOST_BYTES,
      mayRequest,
    })
    // Anything but `follow` is fetched as `error`, so the two are told apart here: asked for
    // `error` it throws, otherwise the caller gets a bare answer with REDIRECT_KEPT as its status.
    if ("to" in response) {
      if (redirect === "error") throw new Error("The server redirects the request")
      return { url, status: REDIRECT_KEPT, statusText: "", headers: [], body: "" }
    }
    if ("next" in response) return response
    const answer = new Headers([...response.headers].map(([name, value]): [string, string] => [name, value]))
    // Edits the copy made above. Since set-cookie is filtered out only afterwards, one that a rule
    // adds is withheld as well.
    judged?.changeAnswer(answer)
    return {
      url: response.url,
      status: response.status,
      statusText: response.statusText,
      headers: [...answer].filter(([name]) => name !== "set-cookie"),
      body: Buffer.from(await response.bytes()).toString("base64"),
    }
  },
})
