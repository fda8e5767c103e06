import { randomBytes } from "node:crypto"
import type { Protocol } from "devtools-protocol"
import { KeyStore } from "../desktop/key-store.ts"
import type { DevToolsSession } from "../devtools.ts"

/** No request goes there, and so no cookie for it leaves Chromium. */
const HOST = "own-cookies.invalid"
export const OWN_URL = `https://${HOST}/`
const KEY = { name: "key", url: OWN_URL, httpOnly: true, secure: true }
/** Chromium keeps no cookie for longer than 400 days. */
const LASTS_SECONDS = 399 * 24 * 60 * 60
/**
 * Chromium reads no cookies before the user has unlocked the system's key store. It may also have lost the question, so somebody
 * has to ask anew.
 */
export const UNLOCKING = { timeout: 120_000 }

/** One that the browser itself has set, and that no site or extension is told of. */
export const isOwnCookie = ({ domain }: Pick<Protocol.Network.Cookie, "domain">): boolean => domain === HOST

/**
 * The key for what is as secret as Chromium's cookies. It is one of them, in the first partition, which has no pages: so it is
 * as safe as Chromium can keep it on this system.
 */
export const openCookieKey = async (browser: DevToolsSession): Promise<KeyStore> => {
  const { cookies } = await browser.send("Storage.getCookies", {}, UNLOCKING)
  const value = cookies.find(isOwnCookie)?.value ?? randomBytes(32).toString("base64url")
  const expires = Math.floor(Date.now() / 1000) + LASTS_SECONDS
  await browser.send("Storage.setCookies", { cookies: [{ ...KEY, value, expires }] })
  return new KeyStore(Buffer.from(value, "base64url"))
}
