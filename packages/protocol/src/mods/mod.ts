import { Schema, SchemaParser } from "effect"

const textOf = (longest: number) => Schema.String.check(Schema.isBetweenLength(1, longest))
const pixels = (minimum: number, maximum: number) => Schema.Int.check(Schema.isBetween({ minimum, maximum }))
const someOf = <S extends Schema.Constraint>(item: S, most: number) =>
  Schema.Array(item).check(Schema.isBetweenLength(1, most))

// Line breaks and bidirectional controls would let a mod's name disguise the text around it.
const Label = textOf(80).check(
  Schema.isTrimmed(),
  Schema.isPattern(/^[^\u0000-\u001f\u007f-\u009f\u2028-\u202e\u2066-\u2069]*$/, {
    expected: "a text on one line",
  }),
)
const NAME = "a letter from a to z, then more of them, digits, dots or hyphens"
const Width = pixels(28, 112)
const Height = pixels(48, 360)
const Bundle = textOf(32_768)
const Address = textOf(2048)
const Code = textOf(3000)

export const ModProvider = Schema.Literals(["1password"])
export type ModProvider = typeof ModProvider.Type

const UiCommand = Schema.Struct({
  id: Schema.String.check(Schema.isPattern(/^[a-z][a-z0-9.-]{0,47}$/, { expected: NAME })),
  title: Label,
  contextMenu: Schema.optionalKey(Schema.Literals(["page", "link", "image", "selection"])),
  keywords: Schema.optionalKey(someOf(Label, 8)),
  height: Height,
})

const Ui = Schema.Struct({
  source: Bundle,
  state: Schema.optionalKey(Schema.Literals(["session", "profile"])),
  sidebar: Schema.optionalKey(Schema.Struct({ height: Height })),
  toolbar: Schema.optionalKey(Schema.Struct({ width: Width })),
  newTab: Schema.optionalKey(Schema.Struct({ height: Height })),
  razaziVav: Schema.optionalKey(Schema.Struct({ width: Width })),
  commands: Schema.optionalKey(someOf(UiCommand, 6)),
})

const Row = Schema.Struct({ text: textOf(240), url: Schema.optionalKey(Address) })

const Sidebar = Schema.Struct({
  position: Schema.optionalKey(Schema.Literals(["abovePins", "belowPins"])),
  rows: Schema.optionalKey(someOf(Row, 6)),
  widget: Schema.optionalKey(Schema.Struct({ height: Height, source: Bundle })),
  source: Schema.optionalKey(Schema.Struct({ url: Address, minutes: pixels(5, 1440) })),
})

const Content = Schema.Struct({
  host: textOf(253),
  css: Schema.optionalKey(Code),
  js: Schema.optionalKey(Code),
})

export const ModFields = Schema.Struct({
  manifestVersion: Schema.Literal(1),
  id: Schema.String.check(Schema.isPattern(/^[a-z][a-z0-9.-]{0,63}$/, { expected: NAME })),
  name: Label,
  provider: Schema.optionalKey(ModProvider),
  ui: Schema.optionalKey(Ui),
  sidebar: Schema.optionalKey(Sidebar),
  commands: Schema.optionalKey(someOf(Schema.Struct({ title: Label, url: Address }), 6)),
  content: Schema.optionalKey(Content),
})

export type ModManifest = typeof ModFields.Type

const decodeClosed = SchemaParser.decodeUnknownEffect(ModFields, { onExcessProperty: "error" })

/** A mod's declaration. Unlike every other record it refuses unknown keys wherever it is decoded. */
export const ModManifest = Schema.declareConstructor<ModManifest>()([], () => (input) => decodeClosed(input), {
  identifier: "ModManifest",
})

export const parseMod = Schema.decodeUnknownResult(Schema.fromJsonString(ModManifest))

/** Stands for the password manager's own extension, which its sidebar row opens or installs. */
export const ONE_PASSWORD_MOD: ModManifest = {
  manifestVersion: 1,
  id: "onepassword",
  name: "1Password",
  provider: "1password",
}
