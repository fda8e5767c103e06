import { manageOrigin, scopedLink, type WorkspaceReply, type WorkspaceRow } from "@ferrune/protocol"
import { Schema } from "effect"
import { cleanText } from "./clean-text.ts"
import { recordLink } from "./record-link.ts"
import { signedInScope, siteKey } from "./site-key.ts"

const MOST_ROWS = 12
const MOST_IN_GROUP = 6
const LONGEST_ANSWER = 24_000
const LONGEST_TURN = 2000
const TURNS = 8

const Href = Schema.optionalKey(Schema.NullOr(Schema.String))

export const Notifications = Schema.Struct({
  scope: Schema.String,
  unread: Schema.Int,
  items: Schema.Array(Schema.Struct({ title: Schema.String, read: Schema.optionalKey(Schema.Boolean), href: Href })),
})

export const Sites = Schema.Struct({
  sites: Schema.Array(Schema.Struct({ id: Schema.String, name: Schema.String, tenantId: Schema.String, host: Href })),
  tenants: Schema.Array(Schema.Struct({ id: Schema.String, name: Schema.String })),
})

export const Records = Schema.Struct({
  groups: Schema.Array(
    Schema.Struct({
      label: Schema.String,
      items: Schema.Array(
        Schema.Struct({ title: Schema.String, sub: Schema.optionalKey(Schema.String), href: Schema.String }),
      ),
    }),
  ),
})

export const Answer = Schema.Struct({ answer: Schema.String })

export const Messages = Schema.Struct({
  messages: Schema.Array(Schema.Struct({ role: Schema.String, content: Schema.String })),
})

/** What an answer adds to the reply. */
export type Found = Partial<Pick<WorkspaceReply, "status" | "unread" | "answer" | "rows">>

export const unreadOf = ({ scope: signedIn, unread }: typeof Notifications.Type, scope: string): Found =>
  scope !== "" && signedInScope(signedIn).key !== scope ? { status: "changed" } : { unread: Math.max(0, unread) }

export const notificationsOf = (answer: typeof Notifications.Type, scope: string): Found => {
  const found = unreadOf(answer, scope)
  if (found.status !== undefined) return found
  const rows = answer.items
    .filter(({ read }) => read !== true)
    .slice(0, MOST_ROWS)
    .map(
      ({ title, href }): WorkspaceRow => ({
        title: cleanText(title),
        detail: "",
        url: recordLink(href ?? "", scope) || scopedLink(`${manageOrigin}/manage/notifications`, scope),
        group: "Notifications",
      }),
    )
  return { ...found, rows }
}

/** Opens the workspace, whichever one was open before. */
export const switchLink = (key: string): string => `${manageOrigin}/api/manage/switch?ws=${key}&next=/manage`

export const workspacesOf = ({ sites, tenants }: typeof Sites.Type): Found => ({
  rows: sites
    .map((site) => ({ ...site, key: siteKey(site.id) }))
    .filter(({ key }) => key !== "")
    .slice(0, MOST_ROWS)
    .map(({ key, name, host, tenantId }) => ({
      title: cleanText(name),
      detail: cleanText(host ?? ""),
      url: switchLink(key),
      group: cleanText(tenants.find(({ id }) => id === tenantId)?.name ?? "Espace"),
    })),
})

export const recordsOf = ({ groups }: typeof Records.Type, scope: string): Found => ({
  rows: groups.slice(0, MOST_ROWS).flatMap(({ label, items }) =>
    items
      .slice(0, MOST_IN_GROUP)
      .map(({ title, sub = "", href }) => ({
        title: cleanText(title),
        detail: cleanText(sub),
        url: recordLink(href, scope),
        group: cleanText(label),
      }))
      .filter(({ url }) => url !== ""),
  ),
})

export const answerOf = ({ answer }: typeof Answer.Type): Found => ({ answer: answer.slice(0, LONGEST_ANSWER) })

export const conversationOf = ({ messages }: typeof Messages.Type): Found => {
  const turns = messages
    .filter(({ role }) => role === "user" || role === "assistant")
    .slice(-TURNS)
    .map(({ role, content }) => `${role === "user" ? "Vous" : "Assistant"} · ${content.slice(0, LONGEST_TURN)}`)
  return { answer: turns.join("\n\n") || "Aucun message." }
}
