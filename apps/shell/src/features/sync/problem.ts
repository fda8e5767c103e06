/** Says in fixed words what sync refuses. Other errors may quote decrypted text, so only these are logged whole. */
export class Refusal extends Error {}

export const refuse = (why: string): never => {
  throw new Refusal(why)
}
