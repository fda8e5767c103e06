/**
 * Replaces `get` and `create` of a page's `CredentialsContainer`. A call becomes a plain request,
 * goes out as JSON through `send`, and its answer is rebuilt as a credential object or thrown as a
 * `DOMException`. Calls that a USB key can't serve, and those answered with "native", reach the
 * engine's method with the page's own arguments. Both methods share one flag, so a second request
 * is refused while one is waiting. Helpers and constants sit inside the installed function because
 * its text runs in the page, where this module's scope doesn't exist.
 */
type Native = (...args: ReadonlyArray<unknown>) => unknown
type Bytes = ArrayBuffer

/** Puts our function in the place of a method; it gets the method, the object and the arguments. */
export type Replace = (
  holder: object,
  name: string,
  run: (native: Native, self: unknown, args: ReadonlyArray<unknown>) => unknown,
) => void

/** What a security key answers, with every binary value as base64url text. */
interface KeyRecord {
  readonly id: string
  readonly extensions: AuthenticationExtensionsClientOutputs
  readonly response: {
    readonly clientDataJSON: string
    readonly authenticatorData: string
    /** Only a new credential has one. */
    readonly attestationObject?: string
    readonly publicKey?: string
    readonly publicKeyAlgorithm?: number
    readonly transports?: ReadonlyArray<string>
    readonly signature?: string
    readonly userHandle?: string
  }
}

/**
 * Has a page's requests for credentials served by USB security keys, where those can; everything else goes on to the engine.
 * `send` asks the main process and ends with its answer; the empty text cancels what was asked before. This runs as text in
 * pages of either engine.
 */
export const installSecurityKeys = (send: (request: string) => Promise<string>, replace: Replace): void => {
  // In a frame, or on a page without https, both methods stay the engine's own.
  if (window !== window.top || !isSecureContext || location.protocol !== "https:") return
  if (!globalThis.PublicKeyCredential || !globalThis.CredentialsContainer) return

  const KNOWN_EXTENSIONS = ["appid", "credProps", "uvm"]
  const LONGEST_WAIT_MS = 120_000
  let isAsking = false

  const textOf = (source: BufferSource): string => {
    // A view may cover just part of its buffer, so its offset and length have to be kept; reading
    // `source.buffer` alone would encode bytes outside it.
    const bytes = ArrayBuffer.isView(source)
      ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength)
      : new Uint8Array(source)
    // `btoa` wants one character for each byte. The bytes 251 and 255 give "+/8=", which leaves
    // here as "-_8".
    const letters = btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))
    return letters.replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "")
  }
  const bytesOf = (text: string): Bytes => {
    // The padding isn't put back, since `atob` does without it: "-_8" becomes "+/8" and then the
    // bytes 251 and 255.
    const letters = atob(text.replaceAll("-", "+").replaceAll("_", "/"))
    return Uint8Array.from(letters, (letter) => letter.charCodeAt(0)).buffer
  }

  // The type `never` lets this stand after `??` in an expression. Thrown within an async method,
  // the exception reaches the page as a rejected promise.
  const refuse = (message: string, name = "NotAllowedError"): never => {
    throw new DOMException(message, name)
  }
  const isBeyondUs = (extensions: object | undefined): boolean =>
    Object.keys(extensions ?? {}).some((name) => !KNOWN_EXTENSIONS.includes(name))

  /** Nothing when no USB key can serve it. */
  const getRequest = ({ publicKey, mediation }: CredentialRequestOptions): object | undefined => {
    if (!publicKey || mediation === "conditional" || mediation === "silent") return undefined
    const { rpId, challenge, allowCredentials, userVerification = "preferred", extensions } = publicKey
    const allowed = [...(allowCredentials ?? [])]
    // Credentials without named transports are kept, as nothing rules out a USB key for them.
    const usable = allowed.filter(({ transports }) => !transports?.length || transports.includes("usb"))
    // An empty allow list passes, for then the key may offer a credential of its own; a list whose
    // entries all rule out USB doesn't.
    if (isBeyondUs(extensions) || (allowed.length > 0 && usable.length === 0)) return undefined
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

  const createRequest = (options: CredentialCreationOptions): object | undefined => {
    const { publicKey } = options
    const isConditional = "mediation" in options && options.mediation === "conditional"
    const { authenticatorSelection: selection, extensions } = publicKey ?? {}
    if (!publicKey || isConditional || selection?.authenticatorAttachment === "platform" || isBeyondUs(extensions))
      return undefined
    const { rp, user, challenge, excludeCredentials, pubKeyCredParams } = publicKey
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

  const ask = async (request: object, signal?: AbortSignal, timeout = 0): Promise<string> => {
    // This and the next check come before the flag is set and outside the `try`. A refused second
    // request therefore can't clear the flag of the one still running.
    signal?.throwIfAborted()
    if (isAsking) refuse("A request is already in progress.")
    isAsking = true
    // Cancelling doesn't settle the request by itself: the `await` below goes on until the first
    // `send` ends. A failure to send the cancellation is swallowed, as nobody waits for it.
    const cancel = () => void send("").catch(() => {})
    signal?.addEventListener("abort", cancel, { once: true })
    // A timeout of 300000 is cut to 120000; with none, or with 0, no timer is set.
    const timer = timeout > 0 ? setTimeout(cancel, Math.min(timeout, LONGEST_WAIT_MS)) : undefined
    try {
      const answer = await send(JSON.stringify(request))
      // After an abort the page gets its signal's own reason, whatever the answer says.
      signal?.throwIfAborted()
      return answer
    } finally {
      isAsking = false
      clearTimeout(timer)
      signal?.removeEventListener("abort", cancel)
    }
  }

  /** The page takes it for one of the engine's. */
  const objectOf = (kind: { readonly prototype: object }, values: object): object =>
    Object.create(
      kind.prototype,
      Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value, enumerable: true }])),
    )

  // The presence of `attestationObject` decides the kind: with it the answer is for a new
  // credential, without it for a sign-in.
  const responseOf = (response: KeyRecord["response"]): object => {
    const { attestationObject, publicKey, publicKeyAlgorithm, transports = [], signature = "", userHandle } = response
    const clientDataJSON = bytesOf(response.clientDataJSON)
    const authenticatorData = bytesOf(response.authenticatorData)
    if (attestationObject === undefined)
      return objectOf(AuthenticatorAssertionResponse, {
        clientDataJSON,
        authenticatorData,
        signature: bytesOf(signature),
        userHandle: userHandle === undefined ? null : bytesOf(userHandle),
      })
    return objectOf(AuthenticatorAttestationResponse, {
      clientDataJSON,
      attestationObject: bytesOf(attestationObject),
      getAuthenticatorData: () => authenticatorData,
      // Null when the key's answer has no public key; otherwise each call decodes a new buffer.
      getPublicKey: () => (publicKey === undefined ? null : bytesOf(publicKey)),
      getPublicKeyAlgorithm: () => publicKeyAlgorithm,
      getTransports: () => [...transports],
    })
  }

  const credentialOf = ({ id, extensions, response }: KeyRecord): object => {
    const own = { id, type: "public-key", authenticatorAttachment: "cross-platform" }
    // The values become own properties, which hide the prototype's getters; those throw on an
    // object that the engine didn't make itself.
    return objectOf(PublicKeyCredential, {
      ...own,
      rawId: bytesOf(id),
      response: responseOf(response),
      getClientExtensionResults: () => extensions,
      // Uses the response as it arrived, with its values still in base64url, so nothing has to be
      // encoded again.
      toJSON: () => ({ ...own, rawId: id, response, clientExtensionResults: extensions }),
    })
  }

  const readAnswer = (answer: string): KeyRecord | "native" => {
    // The empty text isn't JSON, so it is caught before parsing. It and a parsed `null` both end
    // as a cancelled request.
    const read = answer === "" ? null : JSON.parse(answer)
    if (read === "excluded") refuse("This key is already registered.", "InvalidStateError")
    return read ?? refuse("Security key request cancelled.")
  }

  const serve = <Options extends CredentialRequestOptions | CredentialCreationOptions>(
    name: "get" | "create",
    requestOf: (options: Options) => object | undefined,
  ) =>
    replace(CredentialsContainer.prototype, name, async (native, self, args) => {
      // A page may call with no argument; the empty options then have no `publicKey`, and the call
      // goes to the engine.
      const options = (args[0] ?? {}) as Options
      const request = requestOf(options)
      if (request === undefined) return Reflect.apply(native, self, args)
      const answer = readAnswer(await ask(request, options.signal, options.publicKey?.timeout))
      return answer === "native" ? Reflect.apply(native, self, args) : credentialOf(answer)
    })

  serve("get", getRequest)
  serve("create", createRequest)
}
