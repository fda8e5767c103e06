import { EXTENSION_FILES } from "@ferrune/platform"

/** Where web pages find a file of an extension: the name that stands for the extension, and the path. */
export const FILE_ADDRESS = new RegExp(`^https://([a-p]{32})\\.${EXTENSION_FILES.replaceAll(".", "\\.")}(/[^?#]*)`)
