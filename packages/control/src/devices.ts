import { Schema } from "effect"
import { Bytes, ImageFormat } from "./image.ts"

/** A viewport to picture a page in. */
export interface Device {
  /** A preset's name, or the label of an agent's own size. */
  readonly name: string
  readonly width: number
  readonly height: number
  /** Device pixels per CSS pixel. */
  readonly pixelRatio: number
  /** Mobile layout with touch. */
  readonly mobile: boolean
  readonly userAgent?: string
}

const mobileSafari = (system: string) =>
  `Mozilla/5.0 (${system} like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 Mobile/15E148 Safari/604.1`

const IPHONE = { mobile: true, userAgent: mobileSafari("iPhone; CPU iPhone OS 18_5") }
const IPAD = { mobile: true, userAgent: mobileSafari("iPad; CPU OS 18_5") }

export const DEVICES = [
  { name: "mobile", width: 393, height: 852, pixelRatio: 3, ...IPHONE },
  { name: "mobile-small", width: 375, height: 667, pixelRatio: 2, ...IPHONE },
  { name: "mobile-landscape", width: 852, height: 393, pixelRatio: 3, ...IPHONE },
  { name: "tablet", width: 820, height: 1180, pixelRatio: 2, ...IPAD },
  { name: "tablet-landscape", width: 1180, height: 820, pixelRatio: 2, ...IPAD },
  { name: "laptop", width: 1440, height: 900, pixelRatio: 2, mobile: false },
  { name: "desktop", width: 1920, height: 1080, pixelRatio: 1, mobile: false },
  { name: "desktop-wide", width: 2560, height: 1440, pixelRatio: 1, mobile: false },
] as const satisfies ReadonlyArray<Device>

export type DevicePreset = (typeof DEVICES)[number]["name"]

/** Pictured when an agent names neither a device nor a size. */
export const DEFAULT_DEVICES: ReadonlyArray<DevicePreset> = ["mobile", "tablet", "laptop", "desktop"]

const ALIASES = new Map<string, DevicePreset>([
  ["phone", "mobile"],
  ["iphone", "mobile"],
  ["android", "mobile"],
  ["iphone-se", "mobile-small"],
  ["ipad", "tablet"],
  ["ipad-landscape", "tablet-landscape"],
  ["macbook", "laptop"],
  ["notebook", "laptop"],
  ["1080p", "desktop"],
  ["monitor", "desktop"],
  ["1440p", "desktop-wide"],
])

/** The device of a preset or of one of its other names. */
export const presetOf = (name: string): Device | undefined => {
  const asked = name.trim().toLowerCase()
  return DEVICES.find((device) => device.name === (ALIASES.get(asked) ?? asked))
}

/** One device's picture. */
export const DeviceShot = Schema.Struct({
  device: Schema.String,
  /** In image pixels, like the height. */
  width: Schema.Int,
  height: Schema.Int,
  format: ImageFormat,
  image: Bytes,
  /** How long it took. */
  ms: Schema.Int,
  /** The page was taller than was allowed. */
  cut: Schema.Boolean,
})
export type DeviceShot = typeof DeviceShot.Type
