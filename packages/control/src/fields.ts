import { TabId } from "@ferrune/protocol"
import { Schema } from "effect"
import { Bytes } from "./image.ts"

/** The schema with what agents are told about the field. */
export const told = <S extends Schema.Top>(schema: S, description: string) => schema.annotate({ description })

export const optional = <S extends Schema.Top>(schema: S, description: string) =>
  Schema.optionalKey(schema).annotate({ description })

/** What agents are told of bytes has to stand at the text that they send. */
export const optionalPicture = (description: string) =>
  optional(Bytes.pipe(Schema.annotateEncoded({ description })), description)

export const tab = optional(TabId, "Tab id (default: the tab you last used, else the active one)")
export const ref = told(Schema.String, "Element ref from a snapshot, e.g. e12 or @e12")
export const timeout = optional(Schema.Int, "Milliseconds to wait, default 10000")
export const extension = told(Schema.String, "The extension's id, from the Chrome Web Store")
export const site = told(Schema.String, "The site's host (example.com) or a URL on it")
