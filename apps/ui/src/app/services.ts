import { manageOrigin } from "@ferrune/protocol"

/** What shows the maker's services. Where they have no address, nothing of it is even loaded. */
export const services = manageOrigin === "" ? undefined : await import("../workspace/index.ts")
