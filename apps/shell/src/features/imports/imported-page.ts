import { cutName, TAB_NAME_MAX } from "@ferrune/protocol"
import type { NewPage } from "../../core/tabs/opening.ts"

/** What another browser calls a page stays with its tab, whatever title the page gives itself. */
export const importedPage = ({
  url,
  title,
  favicon,
}: Required<Pick<NewPage, "url" | "title" | "favicon">>): NewPage => ({
  url,
  title,
  favicon,
  name: title === url ? null : cutName(title ?? "", TAB_NAME_MAX) || null,
})
