/*
 * The table of tools and the rule by which each turns an assistant's reply into a status line and
 * a content. The update function finds a tool by its title, asks the tool's op if it has one, and
 * passes the reply to show. The resulting Shown is spread into the model, and its content tag
 * decides what the workshop renders.
 */
import type { Glyph } from "@ferrune/interface/kit"
import type { AgencyOp, AgencyReply } from "@ferrune/protocol"

/** What a tool shows below the buttons. */
export type Content =
  | { readonly _tag: "None" }
  | { readonly _tag: "Audit"; readonly report: string }
  | { readonly _tag: "ClientReport"; readonly text: string }
  | { readonly _tag: "Compare" }
  | { readonly _tag: "Console" }
  | { readonly _tag: "Capture"; readonly picture: string }
  | { readonly _tag: "Ticket"; readonly recipient: string }
  | { readonly _tag: "Support" }
  | { readonly _tag: "Reading"; readonly text: string }
  | { readonly _tag: "Translation"; readonly excerpt: string }
  | { readonly _tag: "Watch" }

/**
 * Both fields are always given, so that spreading it over the model leaves nothing of the previous
 * tool.
 */
export type Shown = { readonly status: string; readonly content: Content }

/**
 * What a reply doesn't contain but a report needs. The date is an empty string for tools without
 * an op.
 */
type Page = { readonly host: string; readonly date: string }

type Tool = {
  /**
   * Also the tool's key: messages carry it and update searches by it, so titles must be unique.
   */
  readonly title: string
  readonly glyph: Glyph
  /** What it asks first; without it the tool begins at once. */
  readonly op?: AgencyOp
  /**
   * Called with an ok reply and an empty message when the tool has no op.
   */
  readonly show: (reply: Pick<AgencyReply, "ok" | "message" | "value">, page: Page) => Shown
}

const NONE: Content = { _tag: "None" }

/**
 * For tools whose result is in value. A missing or empty value shows no content, and the message
 * alone explains why.
 */
const withValue =
  (contentOf: (value: string) => Content): Tool["show"] =>
  ({ message, value }) => ({ status: message, content: value ? contentOf(value) : NONE })

/**
 * Joins heading, findings and caveat with blank lines, giving the plain text that the user then
 * edits.
 */
const reportOf = (report: string, { host, date }: Page): string =>
  [
    `Compte rendu · ${host}\n${date}`,
    report,
    "Contrôle indicatif d’une page. Les points signalés restent à vérifier manuellement.",
  ].join("\n\n")

export const TOOLS: ReadonlyArray<Tool> = [
  {
    title: "Audit de la page",
    glyph: "search",
    op: "Inspect",
    // For Inspect the findings are in message, not in value. When the reply isn't ok, the same
    // field holds what to tell the user and goes to the status line.
    show: ({ ok, message }) =>
      ok
        ? { status: "Analyse locale · document principal", content: { _tag: "Audit", report: message } }
        : { status: message, content: NONE },
  },
  {
    title: "Capturer et annoter",
    glyph: "camera",
    op: "Capture",
    show: withValue((picture) => ({ _tag: "Capture", picture })),
  },
  {
    title: "Créer une demande",
    glyph: "chat",
    op: "Recipient",
    // Needs both ok and a recipient in value, since the form can't be addressed without one.
    // Otherwise the content is a link to the support service. On success the message is shown as
    // the account.
    show: ({ ok, message, value }) =>
      ok && value
        ? {
            status: `Destinataire · Ferrune Support\nCompte · ${message}`,
            content: { _tag: "Ticket", recipient: value },
          }
        : { status: message, content: { _tag: "Support" } },
  },
  { title: "Comparer deux pages", glyph: "split", show: () => ({ status: "", content: { _tag: "Compare" } }) },
  {
    title: "Rapport client",
    glyph: "archive",
    op: "Inspect",
    // Asks the same op as the audit, but wraps the findings in a report with host and date.
    show: ({ ok, message }, page) =>
      ok
        ? { status: "Brouillon local · à relire", content: { _tag: "ClientReport", text: reportOf(message, page) } }
        : { status: message, content: NONE },
  },
  {
    title: "Console de la page",
    glyph: "code",
    show: () => ({
      status: "Journal local · 36 messages maximum. Inspectez les données sensibles avant partage.",
      content: { _tag: "Console" },
    }),
  },
  { title: "Mode lecture", glyph: "sun", op: "Reader", show: withValue((text) => ({ _tag: "Reading", text })) },
  {
    title: "Traduire un extrait",
    glyph: "globe",
    op: "Extract",
    show: withValue((excerpt) => ({ _tag: "Translation", excerpt })),
  },
]

/**
 * Not an entry of TOOLS: choose handles this title before its search, and the workshop lists it
 * under a condition of its own.
 */
export const WATCH_TITLE = "Surveiller le texte"
