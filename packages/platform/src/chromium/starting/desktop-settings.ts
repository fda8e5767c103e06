import { setTimeout as wait } from "node:timers/promises"
import type { Answered, Client, Display, Property } from "x11"

/** What the desktop tells its programs, such as "Gtk/FontName". */
export type DesktopSettings = ReadonlyMap<string, string | number>

/** GNOME starts its X server only when a program asks for it. Chromium would wait for that as well. */
const ANSWERS_WITHIN_MS = 10_000
const MAX_LENGTH = 1_000_000
const INTEGER = 0
const TEXT = 1
const RESOURCES = 23

const padded = (length: number): number => Math.ceil(length / 4) * 4

/** A list of names and values, each part of it filled up to four bytes. */
export const decodeSettings = (data: Buffer): DesktopSettings => {
  const settings = new Map<string, string | number>()
  let at = 12
  for (let left = data.readInt32LE(8); left > 0; left--) {
    const type = data[at]
    const nameEnd = at + 4 + data.readUInt16LE(at + 2)
    const name = data.toString("utf8", at + 4, nameEnd)
    at = at + 4 + padded(nameEnd - at - 4) + 4
    const value = data.readInt32LE(at)
    if (type === TEXT) settings.set(name, data.toString("utf8", at + 4, at + 4 + value))
    if (type === INTEGER) settings.set(name, value)
    // A colour takes eight bytes.
    at += type === TEXT ? 4 + padded(value) : type === INTEGER ? 4 : 8
  }
  return settings
}

const answerTo = <Answer>(ask: (answered: Answered<Answer>) => void): Promise<Answer> =>
  new Promise((resolve, reject) => ask((error, answer) => (error ? reject(error) : resolve(answer))))

const propertyOf = async (client: Client, window: number, property: number): Promise<Buffer> =>
  (await answerTo<Property>((done) => client.GetProperty(0, window, property, 0, 0, MAX_LENGTH, done))).data

const read = async ({ client, screen }: Display): Promise<DesktopSettings> => {
  const atom = (name: string) => answerTo<number>((done) => client.InternAtom(false, name, done))
  const [selection, property] = await Promise.all([atom("_XSETTINGS_S0"), atom("_XSETTINGS_SETTINGS")])
  const owner = await answerTo<number>((done) => client.GetSelectionOwner(selection, done))
  if (owner === 0) return new Map()
  const settings = decodeSettings(await propertyOf(client, owner, property))
  // What is written for all programs counts where the desktop says nothing.
  const resources = (await propertyOf(client, screen[0]?.root ?? 0, RESOURCES)).toString("latin1")
  const written = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1] ?? 96) * 1024
  const told = [settings.get("Gdk/UnscaledDPI"), settings.get("Xft/DPI")].find((dpi) => Number(dpi) > 0)
  return new Map([...settings, ["Xft/DPI", told ?? written]])
}

const ask = async (): Promise<DesktopSettings> => {
  const { default: x11 } = await import("x11")
  const display = await answerTo<Display>((done) =>
    x11.createClient({ disableBigRequests: true, shm: false }, done).on("error", done),
  )
  return read(display).finally(() => display.client.terminate())
}

/** Empty where no desktop tells any, and without a display. Nothing when the display has gone. */
export const readDesktopSettings = async (): Promise<DesktopSettings | undefined> => {
  if (process.platform !== "linux" || !process.env.DISPLAY) return new Map()
  const late = wait(ANSWERS_WITHIN_MS, undefined, { ref: false }).then(() => Promise.reject(new Error("No answer")))
  return Promise.race([ask(), late]).catch((cause: unknown) => {
    if ((cause as NodeJS.ErrnoException).code === "ECONNREFUSED") return undefined
    console.error("The desktop's settings could not be read", cause)
    return new Map()
  })
}
