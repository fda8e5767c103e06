const MOST_CHARACTERS = 32 * 1024 * 1024

const TOO_LARGE = "The message is too large"

/** As JSON. All that the window is told takes the same road, on which a larger message would hold up all others. */
export const textToSend = (value: unknown): string => {
  const text = JSON.stringify(value) ?? "null"
  if (text.length > MOST_CHARACTERS) throw new Error(TOO_LARGE)
  return text
}
