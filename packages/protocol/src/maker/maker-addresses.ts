import { Option, Schema } from "effect"

const Address = Schema.String.check(Schema.isPattern(/^(?:https?:\/\/[^\s"'<>\\]+)?$/))
const address = Schema.optionalKey(Address)

const Given = Schema.Struct({
  manageOrigin: address,
  support: address,
  design: address,
  catalogue: address,
  share: address,
  pos: address,
  outils: address,
  docs: address,
  appsPage: address,
  zintGuide: address,
})

/** The origin has no final slash, the start addresses have one. */
export type MakerAddresses = { readonly [Name in keyof typeof Given.Type]-?: string }

const NOWHERE: MakerAddresses = {
  manageOrigin: "",
  support: "",
  design: "",
  catalogue: "",
  share: "",
  pos: "",
  outils: "",
  docs: "",
  appsPage: "",
  zintGuide: "",
}

declare global {
  /** What the main process was told, in the documents of the interface. */
  var ferruneServices: string | undefined
}

const decode = Schema.decodeUnknownOption(Schema.fromJsonString(Given))

/** Reads the setting, a JSON object. */
export const readMakerAddresses = (setting: string): MakerAddresses => {
  if (setting === "") return NOWHERE
  const given = Option.getOrUndefined(decode(setting))
  if (given === undefined) console.warn("FERRUNE_SERVICES holds no addresses of services; it is ignored")
  return { ...NOWHERE, ...given }
}

/** The setting as this process or document has it. */
export const servicesSetting = globalThis.ferruneServices ?? globalThis.process?.env.FERRUNE_SERVICES ?? ""

/** Where the maker's own web apps live. An address that isn't set is empty: then no page counts as that app's. */
export const makerAddresses = readMakerAddresses(servicesSetting)

export const { manageOrigin, support: supportUrl } = makerAddresses
