/*
 * Lays out the panes that pages are shown over, and what can be seen where no page covers them.
 * `Panes` finds the tabs to show and gives each a `Pane` with its share of the width, with a
 * `Divider` between neighbours. A pane holds a problem card or the picture of a waking tab, and
 * the problem wins if both apply. Dividers report to the rules through `send`, while the card's
 * button orders a reload directly over the bridge.
 */
import { Button, markIcon, ownAddress } from "@ferrune/interface/kit"
import { memo, type Send, WithMounts } from "@ferrune/interface/runtime"
import { type BrowserState, type PageProblem, type SplitId, splitOf, type Tab } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import type { PagesMessage } from "./message.ts"
import { pageProblemText } from "./problem-text.ts"
import { TrackSplitDivider } from "./track-split-divider.ts"

type Sending = { readonly send: Send<PagesMessage> }

const ProblemCard = ({ problem, reload }: { readonly problem: PageProblem; readonly reload: () => void }) => {
  // `code` is null for a crash, which has no error code to show, so the line for it is left out.
  const { title, detail, code, action } = pageProblemText(problem)
  return (
    <div class="problem" role="alert">
      {markIcon()}
      <h2>{title}</h2>
      <p>{detail}</p>
      {code === null ? null : <code>{code}</code>}
      <Button primary onClick={reload}>
        {action}
      </Button>
    </div>
  )
}

/**
 * Without a snapshot the empty box still stands. It is hidden from screen readers, as it is only a
 * likeness of the page.
 */
const WakingPicture = ({ snapshot }: Pick<Tab, "snapshot">) => (
  <div class="waking" aria-hidden="true">
    {snapshot === null ? null : <img src={ownAddress(snapshot)} alt="" draggable={false} />}
  </div>
)

/**
 * `share` reaches the style sheet as `--share`. `focused` is set only when several panes are
 * shown, so a lone tab isn't marked.
 */
type PaneProps = { readonly tab: Tab; readonly share: number; readonly focused: boolean }

/** What lies under a page: the main process lays the page over it once it has something to show. */
const Pane = memo("Pane", ({ tab: { id, problem, waking, snapshot }, share, focused }: PaneProps) => (
  <div class={classList({ focused }, "pane")} style={{ "--share": share }}>
    {problem === null ? null : <ProblemCard problem={problem} reload={() => order({ _tag: "ReloadTab", id })} />}
    {problem === null && waking ? <WakingPicture snapshot={snapshot} /> : null}
  </div>
))

/**
 * `index` is that of the pane before the divider: the one between the first two panes has 0. The
 * tracker and the double click both name the split by `id`, so the rules can look it up in the
 * current state.
 */
const Divider = ({ id, index, send }: Sending & { readonly id: SplitId; readonly index: number }) => (
  <WithMounts mounts={[TrackSplitDivider({ id, index }, send)]}>
    <div class="split-divider" aria-hidden="true" onDblClick={() => send({ _tag: "DoubleClickedSplitDivider", id })} />
  </WithMounts>
)

/** The active tab alone, or with the others of its split. */
export const Panes = ({ browser, send }: Sending & { readonly browser: BrowserState }) => {
  const { activeTabId, tabs } = browser
  if (activeTabId === null) return null
  // Undefined when the active tab belongs to no split; it is then shown alone, with a share of 1
  // and no divider.
  const split = splitOf(browser.splits, activeTabId)
  // An id without a tab in `tabs` yields an empty list, which `flatMap` drops. For a split of
  // three the result below runs: pane, divider 0, pane, divider 1, pane.
  const shown = (split?.tabs ?? [activeTabId]).flatMap((id) => tabs.find((tab) => tab.id === id) ?? [])
  return (
    <main class="panes">
      {shown.flatMap((tab, at) => [
        split && at > 0 ? <Divider key={at} id={split.id} index={at - 1} send={send} /> : null,
        <Pane
          key={tab.id}
          tab={tab}
          share={split?.sizes[at] ?? 1}
          focused={shown.length > 1 && tab.id === activeTabId}
        />,
      ])}
    </main>
  )
}
