import type { FetchedAnswer, LeftOpenSites, SentFetch } from "../shared/session-fetch.ts"
import type { ApiFunctions } from "./api.ts"

const MOST_BYTES = 40_000_000

/** Chromium has all extensions in a session of its own, without the profile's logins. */
export const SESSION_FETCH_API: ApiFunctions = {
  /** Nothing when the request needs nothing of the profile's, or the extension may not have it. */
  "session.fetch": async (
    { extension, data, content },
    request: SentFetch,
  ): Promise<FetchedAnswer | LeftOpenSites | undefined> => {
    const { url, method, headers, body, credentials, redirect } = request
    if (!extension.reaches(url)) return undefined
    const mayChange = credentials === "include" || !/^(GET|HEAD)$/.test(method)
    const isPlain = content === undefined && !mayChange && extension.reachesNatively(url)
    if (isPlain && !(await data.hasCookies(url))) return undefined
    const response = await data.fetch(url, {
      method,
      headers: {
        ...headers,
        ...(credentials === "omit" ? { cookie: "" } : {}),
        ...(/^(GET|HEAD)$/.test(method) ? {} : { origin: extension.origin }),
        "sec-fetch-dest": "empty",
        "sec-fetch-mode": "cors",
        "sec-fetch-site": "none",
      },
      ...(body === undefined ? {} : { body: Buffer.from(body, "base64") }),
      redirect: redirect === "error" ? "error" : "follow",
      cached: true,
      maxBytes: MOST_BYTES,
    })
    if ("next" in response) return response
    return {
      url: response.url,
      status: response.status,
      statusText: response.statusText,
      headers: [...response.headers].filter(([name]) => name !== "set-cookie"),
      body: Buffer.from(await response.bytes()).toString("base64"),
    }
  },
}
