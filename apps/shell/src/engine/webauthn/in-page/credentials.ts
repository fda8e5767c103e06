/*
 * Rebuilds the credential object that a page expects from a security key's answer in text form.
 * `credentialOf` decodes the id, has `responseOf` build the matching response, and gives both the
 * prototypes of the browser's own classes, so `instanceof` holds.
 */
import { bytesOf } from "./base64url.ts"

/** What a security key answers, with every binary value as base64url text. */
export interface KeyRecord {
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

/** The page takes it for one of the engine's. */
const objectOf = (kind: { readonly prototype: object }, values: object): object =>
  Object.create(
    kind.prototype,
    Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value, enumerable: true }])),
  )

const responseOf = (response: KeyRecord["response"]): object => {
  const { attestationObject, publicKey, publicKeyAlgorithm, transports = [], signature = "", userHandle } = response
  const clientDataJSON = bytesOf(response.clientDataJSON)
  const authenticatorData = bytesOf(response.authenticatorData)
  // The attestation object alone decides the kind: without it, the answer is an assertion for an
  // existing credential. A missing user handle becomes null there, not undefined.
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
    // These own functions hide the prototype's methods, which would throw on an object that the
    // browser didn't create.
    getAuthenticatorData: () => authenticatorData,
    getPublicKey: () => (publicKey === undefined ? null : bytesOf(publicKey)),
    getPublicKeyAlgorithm: () => publicKeyAlgorithm,
    getTransports: () => [...transports],
  })
}

export const credentialOf = ({ id, extensions, response }: KeyRecord): object => {
  const own = { id, type: "public-key", authenticatorAttachment: "cross-platform" }
  return objectOf(PublicKeyCredential, {
    ...own,
    rawId: bytesOf(id),
    response: responseOf(response),
    getClientExtensionResults: () => extensions,
    // Keeps the binary values as the base64url text they came in, because an ArrayBuffer turns
    // into an empty object in JSON.
    toJSON: () => ({ ...own, rawId: id, response, clientExtensionResults: extensions }),
  })
}
