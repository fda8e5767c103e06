import { LOCAL_HOST } from "../../shared/local-host.ts"
import type { PagePort } from "../../shared/page-port.ts"

/** What a page asked of this machine or the local network goes out again once its user has allowed it. */
export const repeatLocalRequests = ({ ask, replace, apply }: PagePort): void => {
  if (!isSecureContext || LOCAL_HOST.test(location.hostname)) return
  replace(globalThis, "fetch", async (native, self, args) => {
    const [resource] = args as [RequestInfo | URL]
    try {
      return await apply(native, self, args)
    } catch (error) {
      const url = URL.parse(resource instanceof Request ? resource.url : `${resource}`, document.baseURI)
      if (!url || !LOCAL_HOST.test(url.hostname)) throw error
      const answer = await new Promise<string>((resolve) => ask(`network ${url.href}`, resolve))
      if (answer !== "granted") throw error
      // A body that was a stream is used up.
      return (apply(native, self, args) as Promise<Response>).catch(() => Promise.reject(error))
    }
  })
}
