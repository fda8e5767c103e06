/*
 * Ties the workspace's panel to the world around it: timers, assistant notices and window events
 * become messages for `update`, and the model is drawn as a toolbar, a page watch and the open
 * panel. The look is worn by the outer section, so it stays on while panels open and close. A new
 * place arrives as changed arguments and is passed on as `ChangedPlace`.
 */
import { component, type Emit, onWindow, subscription, WithMounts } from "@ferrune/interface/runtime"
import { assistantNotices } from "../assistant-client.ts"
import { lookOf, WearLook } from "../look/look.ts"
import type { Place } from "../place.ts"
import { PageWatch } from "../workshop/page-watch.tsx"
import type { Message, Report } from "./message.ts"
import type { Model, PanelArgs } from "./model.ts"
import { PanelBody } from "./panel-body.tsx"
import { Toolbar } from "./toolbar.tsx"
import { begin, update } from "./update.ts"

/**
 * One minute between polls; the check for updates below waits ten.
 */
const POLL_PAUSE_MS = 60_000
const UPDATE_PAUSE_MS = 600_000

const beat = (name: string) =>
  subscription(name, ({ millis }: { readonly millis: number }, emit: Emit<null>) => {
    // The interval fires first after a whole pause, so this gives the first beat at once.
    emit(null)
    const timer = setInterval(emit, millis, null)
    return () => clearInterval(timer)
  })
const PollBeat = beat("workspace/PollBeat")
const UpdateBeat = beat("workspace/UpdateBeat")

/**
 * An open dialog holds the user's attention, and the command panel mustn't open behind it.
 */
const isFree = () => document.querySelector("dialog[open]") === null

/**
 * Polling runs just for those with Manage and gives no message while the document is hidden; the
 * check for updates goes on in both cases. Window events must match profile and scope, so a call
 * meant for another workspace is ignored.
 */
const subscriptions = ({ place: { profile, scope }, hasManage }: PanelArgs) => [
  UpdateBeat({ millis: UPDATE_PAUSE_MS }, (): Message => ({ _tag: "DueUpdateCheck" })),
  ...(hasManage
    ? [
        PollBeat({ millis: POLL_PAUSE_MS }, (): Message | undefined =>
          document.hidden ? undefined : { _tag: "DuePoll" },
        ),
      ]
    : []),
  assistantNotices(({ id, message, value }): Message | undefined => {
    if (id === "command") return isFree() ? { _tag: "ChosePanel", name: "Commands" } : undefined
    // For this notice `message` holds the profile that the preferences belong to; those of other
    // profiles are dropped.
    return id === "radedPreferences" && message === profile ? { _tag: "GotPreferences", value } : undefined
  }),
  onWindow("raded-panel", ({ detail }): Message | undefined =>
    detail.profile === profile && detail.scope === scope
      ? { _tag: "CalledPanel", name: detail.name, text: detail.text ?? "" }
      : undefined,
  ),
]

/**
 * The watched tab and address replace the current ones, while profile and scope stay those of the
 * place, so a watch goes on after the user moves to another page.
 */
const watchedPlace = (place: Place, { watched }: Model): Place | null => watched && { ...place, ...watched }

/** The panel of one workspace of one profile. */
export const Panel = component<PanelArgs, Model, Message, Report>({
  name: "WorkspacePanel",
  init: begin,
  update,
  changedArgs: () => ({ _tag: "ChangedPlace", drawing: document.querySelector("dialog.studio") !== null }),
  subscriptions: (_, args) => subscriptions(args),
  // The opening's number is the key of the body, so asking for the same panel again builds it anew
  // with empty fields. The page watch likewise starts afresh for another tab or address.
  view: (model, send, args) => {
    const { panel } = model
    const watched = watchedPlace(args.place, model)
    return (
      <>
        <WithMounts mounts={[WearLook(lookOf(args.memory, args.place))]}>
          <section class="workspace" data-sync={args.sync} lang="fr" aria-label="Espace">
            <Toolbar {...args} model={model} send={send} />
            {watched === null ? null : (
              <PageWatch
                key={`${watched.tab} ${watched.url}`}
                place={watched}
                onReport={() => send({ _tag: "EndedWatch" })}
              />
            )}
          </section>
        </WithMounts>
        {panel === null ? null : <PanelBody {...args} key={panel.opening} model={model} panel={panel} send={send} />}
      </>
    )
  },
})
