/*
 * Draws the privacy settings, chiefly the choice of browsing data to clear. Range and kinds are
 * held in the overlay's own state and changed by message. The foot follows the clearing step: it
 * offers the button, asks for confirmation, then reports progress or the outcome. The rows and the
 * question share one table of kinds, so their names match.
 */
import { Button, glyphIcon, SegmentedChoice, Switch } from "@ferrune/interface/kit"
import { type BrowsingData, CLEAR_RANGES, type ClearRange, clearRangeLabel } from "@ferrune/protocol"
import { joinList } from "../counts.ts"
import { type ClearKind, clearsNothing } from "./clearing.ts"
import { type SectionProps, SettingsGroup, SettingsRow } from "./rows.tsx"

/**
 * The detail is a function because its text can depend on the range, as it does for history; the
 * other kinds ignore the range they are given.
 */
type KindRow = { readonly kind: ClearKind; readonly label: string; readonly detail: (range: ClearRange) => string }

const CLEAR_KINDS: ReadonlyArray<KindRow> = [
  {
    kind: "history",
    label: "Browsing history",
    detail: (range) =>
      range === "AllTime"
        ? "Pages visited, closed tabs, and each tab's Back and Forward."
        : "Pages you last visited during this period.",
  },
  {
    kind: "cookies",
    label: "Cookies and site data",
    // Says outright that the range does not apply, since the range control stands above this row
    // too.
    detail: () => "Clears all cookies and site data, regardless of time range. Signs you out of most sites.",
  },
  {
    kind: "cache",
    label: "Cached images and files",
    detail: () => "Clears the entire cache. Sites may load more slowly at first.",
  },
  {
    kind: "downloads",
    label: "Downloads list",
    detail: () => "Removes entries from the list. Your files stay on disk.",
  },
]

/**
 * Filters the table rather than the choices, so the question names the kinds in the order of the
 * rows, whatever order they were switched on in.
 */
const chosenKinds = (clearing: BrowsingData) => CLEAR_KINDS.filter(({ kind }) => clearing[kind])

/**
 * Expects at least one chosen kind; the foot ensures this by disabling its button while nothing is
 * chosen.
 */
export const clearQuestion = (clearing: BrowsingData): string => {
  const kinds = joinList(
    chosenKinds(clearing).map(({ label }) => label.toLowerCase()),
    " and ",
  )
  const { range } = clearing
  // "Today" reads wrongly after "the", so it gets a fixed ending. Of the rest, "AllTime" goes
  // without an article and the other ranges take "the " before their lowercased label.
  if (range === "Today") return `Clear ${kinds} from today?`
  return `Clear ${kinds} from ${range === "AllTime" ? "" : "the "}${clearRangeLabel(range).toLowerCase()}?`
}

const confirmation = ({ own, send }: SectionProps) => (
  <>
    <p role="status">{clearQuestion(own.clearing)}</p>
    <Button class="danger" onClick={() => send({ _tag: "ClickedConfirmClear" })}>
      Clear
    </Button>
    <Button onClick={() => send({ _tag: "ClickedCancelClear" })}>Cancel</Button>
  </>
)

/**
 * Failure is an alert, while progress and success are mere status, so that assistive technology
 * announces the failure more urgently. Other steps show nothing.
 */
const outcome = ({ own: { clearStep } }: SectionProps) => {
  if (clearStep === "Cleared") return <p role="status">{glyphIcon("check")}Cleared</p>
  if (clearStep === "Clearing") return <p role="status">Clearing…</p>
  return clearStep === "Failed" ? (
    <p role="alert" class="refusal">
      Some of it couldn’t be cleared. Ferrune tries again when it starts the next time.
    </p>
  ) : null
}

const foot = (props: SectionProps) => {
  const { own, send } = props
  // The confirmation replaces the whole foot, so the first button cannot be pressed again while
  // the question stands.
  if (own.clearStep === "Confirming") return confirmation(props)
  return (
    <>
      {outcome(props)}
      <Button
        class="danger"
        disabled={clearsNothing(own.clearing) || own.clearStep === "Clearing"}
        onClick={() => send({ _tag: "ClickedClear" })}
      >
        Clear browsing data…
      </Button>
    </>
  )
}

export const PrivacySection = (props: SectionProps) => {
  const { shown, own, send } = props
  const { clearing } = own
  // May find nothing, in which case the lead says "this profile" instead of a name.
  const profile = shown.profiles.find(({ id }) => id === shown.activeProfileId)
  return (
    <>
      <SettingsGroup title="Usage data">
        <SettingsRow label="Telemetry" detail="Disabled in this local build.">
          {null}
        </SettingsRow>
      </SettingsGroup>
      <h3>Clear browsing data</h3>
      <p class="lead soft">Only data in {profile?.name ?? "this profile"} will be cleared.</p>
      <SettingsGroup>
        <SettingsRow label="Time range">
          <SegmentedChoice
            label="Time range"
            options={CLEAR_RANGES.map((value) => ({ value, label: clearRangeLabel(value) }))}
            current={clearing.range}
            message={(range) => ({ _tag: "ClickedClearRange", range }) as const}
            send={send}
          />
        </SettingsRow>
        {CLEAR_KINDS.map(({ kind, label, detail }) => (
          <SettingsRow key={kind} label={label} detail={detail(clearing.range)}>
            <Switch label={label} on={clearing[kind]} change={() => send({ _tag: "ClickedClearKind", kind })} />
          </SettingsRow>
        ))}
      </SettingsGroup>
      <div class="clear-foot">{foot(props)}</div>
    </>
  )
}
