import { PICTURE_HOST } from "./demo-items.ts"

/** The demo's pictures, which the page holds itself: it can load nothing. */
const PICTURES: ReadonlyMap<string, string> = new Map()

export const pictureFor = (address: string): string | undefined => PICTURES.get(address.replace(PICTURE_HOST, ""))
