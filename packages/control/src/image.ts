import { Schema } from "effect"

export const ImageFormat = Schema.Literals(["jpeg", "png", "webp"])
export type ImageFormat = typeof ImageFormat.Type

/** Base64 text on the socket. */
export const Bytes = Schema.Uint8ArrayFromBase64

/** The largest picture that is styled: an agent's own, a background, or the tab's. */
export const MAX_PICTURE_BYTES = 20 * 1024 * 1024
/** The largest styled shot that is given back. */
export const MAX_SHOT_BYTES = 40 * 1024 * 1024
