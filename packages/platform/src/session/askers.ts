/*
 * Finds in whose name a frame asks for something: its own address, or that of the nearest frame
 * above it that has one.
 */
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import { withoutViewer } from "../page/text/pdf.ts"
import type { NativePermissionCheck, NativePermissionRequest } from "./session.ts"

export type Asker = Pick<NativePermissionRequest, "page" | "url" | "isMainFrame">

/** What a page's session says. Neither fails. */
export interface Permissions {
  readonly ask: (request: Asker & Omit<Partial<NativePermissionRequest>, keyof Asker> & Named) => Promise<boolean>
  readonly holds: (check: NativePermissionCheck) => boolean
}

type Named = Pick<NativePermissionRequest, "permission">

/**
 * An address that can't be parsed gives "null", as one with an opaque origin does, so two such
 * addresses compare as equal.
 */
export const originOf = (url: string): string => URL.parse(url)?.origin ?? "null"

export const isBlank = ({ url }: PageFrame): boolean => url === "" || url.startsWith("about:")

/** A frame without an address of its own speaks for the one that made it. */
export const askerOf = (page: NativePage, asking: PageFrame): Asker => {
  const frame = withoutViewer(asking, page.frame?.tree)
  let asker: PageFrame | undefined = frame
  // A blank frame in a blank frame climbs twice. When no frame above has an address, the page's
  // own is used.
  while (asker && isBlank(asker))
    asker = asker.parentId === undefined ? undefined : page.frame?.tree.get(asker.parentId)
  return { page, url: asker?.url ?? page.url, isMainFrame: frame.parentId === undefined }
}
