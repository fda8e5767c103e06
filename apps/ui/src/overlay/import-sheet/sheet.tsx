import { Button, glyphIcon, HoldFocus, markIcon } from "@ferrune/interface/kit"
import { named, onDocument, WithMounts } from "@ferrune/interface/runtime"
import type { ComponentChildren } from "preact"

/** Named for its sheet's title, by which it is labelled. */
type SheetProps = {
  readonly name: string
  /** What the import is doing: the state's case. */
  readonly stage: string
  readonly leaving: boolean
  /** The import was asked for and hasn't begun. */
  readonly importing: boolean
  readonly glow: ReadonlyArray<string>
  readonly children: ComponentChildren
}

const sheetTitleId = (name: string): string => `${name}-title`

/** The sheet that brings something over from another browser. */
export const ImportSheet = ({ name, stage, leaving, importing, glow, children }: SheetProps) => (
  <WithMounts mounts={leaving ? [] : [HoldFocus({})]}>
    <div
      {...named(`${name}.sheet`)}
      class={`float import-sheet ${stage.toLowerCase()}`}
      role="dialog"
      aria-modal="true"
      aria-labelledby={sheetTitleId(name)}
      aria-busy={importing}
      tabIndex={-1}
      inert={leaving}
      style={Object.fromEntries(glow.map((colour, at) => [`--import-glow-${at + 1}`, colour]))}
    >
      <span class="import-glow" aria-hidden="true" />
      {children}
    </div>
  </WithMounts>
)

/** Enter does what the sheet's strong button does, unless something else took the key. */
export const entersSheet = onDocument(
  "keydown",
  (event) =>
    event.key === "Enter" && !event.repeat && !event.defaultPrevented && !event.isComposing
      ? ({ _tag: "PressedEnter" } as const)
      : undefined,
  { preventDefault: true },
)

const emblem = (done: boolean) => (
  <span class={done ? "import-emblem done" : "import-emblem"} aria-hidden="true">
    {done ? glyphIcon("check") : markIcon()}
  </span>
)

type HeaderProps = {
  readonly name: string
  readonly title: string
  readonly detail?: string
  readonly done?: boolean
}

export const SheetHeader = ({ name, title, detail, done = false }: HeaderProps) => (
  <header>
    {emblem(done)}
    <h2 id={sheetTitleId(name)}>{title}</h2>
    {detail === undefined ? null : <p class="soft">{detail}</p>}
  </header>
)

type Quiet = { readonly label: string; readonly press: () => void }

type FooterProps = {
  readonly note?: string
  readonly stop?: Quiet
  readonly quiet?: Quiet
  readonly primary?: { readonly label: string; readonly press: () => void; readonly disabled?: boolean }
}

/** Enter on the quiet button is its own: it never means the strong one. */
const pressedByEnter = (press: () => void) => (event: KeyboardEvent) => {
  if (event.key !== "Enter" || event.repeat) return
  event.preventDefault()
  press()
}

const quietButton = (quiet: Quiet | undefined) =>
  quiet === undefined ? null : (
    <Button onClick={quiet.press} onKeyDown={pressedByEnter(quiet.press)}>
      {quiet.label}
    </Button>
  )

export const SheetFooter = ({ note, stop, quiet, primary }: FooterProps) => (
  <footer>
    <p class="soft">{note}</p>
    {quietButton(stop)}
    {quietButton(quiet)}
    {primary === undefined ? null : (
      <Button primary aria-disabled={primary.disabled === true} onClick={primary.press}>
        {primary.label}
        <span class="key" aria-hidden="true">
          ↵
        </span>
      </Button>
    )}
  </footer>
)
