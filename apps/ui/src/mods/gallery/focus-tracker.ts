/** Runs in the mod's own frames, with nothing but `mod`. */
export const FOCUS_TRACKER = `const GOAL = 4
let failed = false
const done = () => (Number.isInteger(mod.state) ? Math.min(GOAL, Math.max(0, mod.state)) : 0)
const set = async (count) => {
  failed = !(await mod.save(count))
  mod.draw()
}
const log = () => set(Math.min(GOAL, done() + 1))
const all = () => done() === GOAL
const count = () => done() + " / " + GOAL
const progress = () => mod.progress("Sessions completed", done() / GOAL)
const logLabel = () => (failed ? "Try again" : all() ? "All done" : "Log session")
const logButton = (style) => mod.button({ label: logLabel(), click: log, disabled: all(), primary: true, style })
const column = (...parts) => mod.box({ layout: "column", gap: "md", padding: "md" }, ...parts)
const header = () =>
  mod.box(
    { layout: "row", gap: "md" },
    mod.text(failed ? "Could not save" : all() ? "Goal reached" : "Focus sessions", { font: "heading", expand: true }),
    mod.h("span", { "aria-live": "polite" }, count()),
  )

const compact = () =>
  mod.button({
    label: count(),
    click: log,
    disabled: all(),
    title: failed ? "Could not save. Try again" : all() ? "Goal reached" : "Log focus session",
    name: "Log focus session, " + count(),
    style: { font: "label", padding: 0, width: 52, height: 28 },
  })

const newTab = () =>
  mod.box(
    { layout: "column", gap: "sm", padding: "sm" },
    mod.box(
      { layout: "row", gap: "md" },
      mod.text(done() + " of " + GOAL + " sessions", { font: "caption", foreground: "muted", expand: true }),
      logButton({ font: "label" }),
    ),
    progress(),
  )

const sidebar = () =>
  mod.box(
    { layout: "column", gap: "sm" },
    header(),
    progress(),
    mod.box(
      { layout: "row", gap: "sm" },
      logButton({ expand: true }),
      mod.button({ label: "Reset", click: () => set(0), disabled: done() === 0 }),
    ),
  )

const step = (number) =>
  mod.button({
    label: number <= done() ? "✓" : String(number),
    click: () => set(number),
    name: "Set completed sessions to " + number,
    pressed: number <= done(),
    style: { expand: true, height: 44 },
  })

const command = () =>
  column(
    header(),
    mod.box({ layout: "row", gap: "md" }, ...[1, 2, 3, 4].map(step)),
    mod.text(all() ? "Take a longer break." : "Select a session to adjust your progress.", { font: "caption", foreground: "muted" }),
    mod.h(
      "div",
      { style: { display: "flex", flexWrap: "wrap", gap: 6 } },
      all() ? mod.button({ label: "Start over", click: () => set(0), primary: true }) : logButton(),
      mod.button({ label: "Undo last session", click: () => set(done() - 1), disabled: done() === 0 }),
      mod.button({ label: "Reset progress", click: () => set(0), disabled: done() === 0 }),
    ),
  )

mod.draw({ toolbar: compact, razaziVav: compact, newTab, sidebar, command, window: command }[mod.surface])`
