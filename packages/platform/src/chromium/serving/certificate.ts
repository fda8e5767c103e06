import { createHash, generateKeyPairSync, sign } from "node:crypto"

export interface Certificate {
  readonly key: string
  readonly cert: string
  /** The hash by which Chromium is told to accept this key and no other. */
  readonly pin: string
}

const der = (tag: number, ...parts: ReadonlyArray<Buffer>): Buffer => {
  const body = Buffer.concat(parts)
  const length = body.length
  const prefix =
    length < 128 ? [tag, length] : length < 256 ? [tag, 0x81, length] : [tag, 0x82, length >> 8, length & 255]
  return Buffer.concat([Buffer.from(prefix), body])
}

const pem = (label: string, bytes: Buffer): string =>
  `-----BEGIN ${label}-----\n${bytes.toString("base64").replace(/.{64}/g, "$&\n")}\n-----END ${label}-----\n`

const ECDSA_WITH_SHA256 = der(0x30, Buffer.from("06082a8648ce3d040302", "hex"))
const COMMON_NAME = Buffer.from("0603550403", "hex")

/** A key that lives as long as this process, so that no other local program can stand in for the interface. */
export const createCertificate = (): Certificate => {
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" })
  const publicBytes = publicKey.export({ type: "spki", format: "der" })
  const name = der(0x30, der(0x31, der(0x30, COMMON_NAME, der(0x0c, Buffer.from("interface")))))
  const validity = der(0x30, der(0x17, Buffer.from("200101000000Z")), der(0x17, Buffer.from("491231235959Z")))
  const body = der(0x30, der(2, Buffer.from([1])), ECDSA_WITH_SHA256, name, validity, name, publicBytes)
  const signature = der(3, Buffer.from([0]), sign("sha256", body, privateKey))
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }).toString(),
    cert: pem("CERTIFICATE", der(0x30, body, ECDSA_WITH_SHA256, signature)),
    pin: createHash("sha256").update(publicBytes).digest("base64"),
  }
}
