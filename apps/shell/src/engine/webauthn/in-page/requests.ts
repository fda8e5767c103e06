/*
 * Turns the options of a page's credential call into a plain object that survives JSON, with
 * binary values as text. Undefined means that the call isn't for a USB key, and the caller then
 * leaves it to the engine.
 */
import { textOf } from "./base64url.ts"

const KNOWN_EXTENSIONS = ["appid", "credProps", "uvm"]

const isBeyondUs = (extensions: object | undefined): boolean =>
  Object.keys(extensions ?? {}).some((name) => !KNOWN_EXTENSIONS.includes(name))

/** Nothing when no USB key can serve it. */
export const getRequest = ({ publicKey, mediation }: CredentialRequestOptions): object | undefined => {
  if (!publicKey || mediation === "conditional" || mediation === "silent") return undefined
  const { rpId, challenge, allowCredentials, userVerification = "preferred", extensions } = publicKey
  const allowed = [...(allowCredentials ?? [])]
  // A credential that names no transports may be on a USB key, so it stays. Of ["internal"],
  // ["usb", "nfc"] and an empty list, the last two are kept.
  const usable = allowed.filter(({ transports }) => !transports?.length || transports.includes("usb"))
  if (isBeyondUs(extensions) || (allowed.length > 0 && usable.length === 0)) return undefined
  // `other` is read from `allowed`, not `usable`, so credentials dropped from `ids` still count.
  // It is false only when each listed credential names "usb" alone.
  return {
    op: "get",
    rpId,
    challenge: textOf(challenge),
    ids: usable.map(({ id }) => textOf(id)),
    verification: userVerification,
    appid: extensions?.appid || undefined,
    other:
      allowed.length === 0 ||
      allowed.some(({ transports }) => !transports?.length || transports.some((transport) => transport !== "usb")),
  }
}

/** Nothing when no USB key can serve it. */
export const createRequest = (options: CredentialCreationOptions): object | undefined => {
  const { publicKey } = options
  const isConditional = "mediation" in options && options.mediation === "conditional"
  const { authenticatorSelection: selection, extensions } = publicKey ?? {}
  if (!publicKey || isConditional || selection?.authenticatorAttachment === "platform" || isBeyondUs(extensions))
    return undefined
  const { rp, user, challenge, excludeCredentials, pubKeyCredParams } = publicKey
  // `residentKey` wins over the boolean `requireResidentKey`; with neither set, `resident` is
  // "discouraged".
  return {
    op: "create",
    rpId: rp.id,
    challenge: textOf(challenge),
    ids: [...(excludeCredentials ?? [])].map(({ id }) => textOf(id)),
    verification: selection?.userVerification ?? "preferred",
    user: textOf(user.id),
    name: user.name,
    display: user.displayName,
    algorithms: [...pubKeyCredParams].map(({ alg }) => alg),
    resident: selection?.residentKey ?? (selection?.requireResidentKey ? "required" : "discouraged"),
    properties: extensions?.credProps ?? false,
    other: selection?.authenticatorAttachment !== "cross-platform",
  }
}
