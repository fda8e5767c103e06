import { spawn } from "node:child_process"
import { type CipherGCMTypes, createCipheriv, createDecipheriv, randomBytes } from "node:crypto"

const CIPHER: CipherGCMTypes = "aes-256-gcm"
const [KEY_BYTES, NONCE_BYTES, TAG_BYTES] = [32, 12, 16]
/** The system may ask for the password of its key store first. */
const ANSWER_TIMEOUT_MS = 120_000

/** The Secret Service's own tool takes the secret where no other process can read it. */
const secretTool = (args: ReadonlyArray<string>, input = ""): Promise<string | undefined> =>
  new Promise((resolve) => {
    const tool = spawn("secret-tool", args, { stdio: ["pipe", "pipe", "ignore"], timeout: ANSWER_TIMEOUT_MS })
    let output = ""
    tool.stdout.setEncoding("utf8").on("data", (text: string) => {
      output += text
    })
    tool.once("error", () => resolve(undefined))
    tool.once("close", (code) => resolve(code === 0 ? output : undefined))
    // A tool that is missing, or ends early, doesn't read it.
    tool.stdin.on("error", () => {})
    tool.stdin.end(input)
  })

/** Nothing when there is no key store, else whether it has our key, which it may still keep locked. */
const hasKey = async (application: string): Promise<boolean | undefined> => {
  const found = await secretTool(["search", "application", application])
  return found === undefined ? undefined : found.trim() !== ""
}

const readKey = async (application: string): Promise<Buffer | undefined> => {
  const key = Buffer.from((await secretTool(["lookup", "application", application])) ?? "", "base64")
  return key.length === KEY_BYTES ? key : undefined
}

const createKey = async (application: string, label: string): Promise<Buffer | undefined> => {
  const key = randomBytes(KEY_BYTES).toString("base64")
  await secretTool(["store", `--label=${label}`, "application", application], key)
  // What can't be read again is no protection but a loss.
  return readKey(application)
}

/** Protects texts with a key that the system keeps for this user alone. */
export class KeyStore {
  readonly #key: Buffer

  constructor(key: Buffer) {
    this.#key = key
  }

  /** Gives nothing where the system keeps no keys: then nothing must be stored as if it were protected. */
  static async open(application: string, label: string): Promise<KeyStore | undefined> {
    if (process.platform !== "linux") return undefined
    const isThere = await hasKey(application)
    if (isThere === undefined) return undefined
    // A second key would make everything unreadable that the first one protects.
    const key = isThere ? await readKey(application) : await createKey(application, label)
    return key && new KeyStore(key)
  }

  protect(text: string): Uint8Array {
    const nonce = randomBytes(NONCE_BYTES)
    const cipher = createCipheriv(CIPHER, this.#key, nonce)
    const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()])
    return Buffer.concat([nonce, cipher.getAuthTag(), sealed])
  }

  /** Fails when the bytes were changed, or protected by another user or machine. */
  unlock(bytes: Uint8Array): string {
    const nonce = bytes.subarray(0, NONCE_BYTES)
    const decipher = createDecipheriv(CIPHER, this.#key, nonce)
    decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
    return decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES), undefined, "utf8") + decipher.final("utf8")
  }
}
