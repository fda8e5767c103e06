/*
 * Looks up members on the server and puts one of their dues on the open ticket. Typing stores the
 * query on the sheet and starts a delayed search, whose outcome goes into that same sheet object
 * before the list alone is drawn again. A tap on a due comes back as a member id and a position,
 * resolved against the members the sheet still holds, so it needs no second request. A due can
 * stand on a ticket once.
 */
import { searchSoon } from "../input/searches.ts"
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import { sheetShell } from "../markup/sheet-shell.ts"
import type { Membership, SheetOf } from "../records/sheets.ts"
import { eur, r2 } from "../rules/money.ts"
import { addItemLine } from "../ticket/lines.ts"
import { openSheetOf, type Till } from "../till.ts"

const PAUSE_MILLIS = 280
const MOST_FOUND = 20

type MembershipSheet = SheetOf<"adh">

/** What a member owes and the till can take. */
const duesOf = ({ lines = [] }: Membership) => lines.filter(({ line }) => line?.ext)

const memberBlock = (member: Membership): Markup => {
  const { id, name, no, catName, upToDate, issues = [] } = member
  // The position written into each button counts within this filtered list, not within the
  // member's `lines`. `addMembershipDue` filters the same way, so both must keep using `duesOf` or
  // a tap would pick another due.
  const dues = duesOf(member)
  return html`
    <section class="member" data-key="${id}">
      <header>
        <span><b>${name}</b> ${[no && `n° ${no}`, catName].filter(Boolean).join(" · ")}</span>
        <span class="member-state${upToDate ? " good" : ""}">${upToDate ? "À jour" : "À régulariser"}</span>
      </header>
      ${issues.length > 0 ? html`<p class="note">${issues.join(" · ")}</p>` : null}
      ${dues.length === 0 ? html`<p class="note">Rien à encaisser</p>` : null}
      ${dues.map(
        ({ due, line }, at) => html`
          <button type="button" class="choice due" data-act="adh-add:${id}:${at}">
            <span>${line?.name}${due ? ` · échéance ${due}` : ""}</span><b>${eur((line?.unitCents ?? 0) / 100)}</b>
          </button>
        `,
      )}
    </section>
  `
}

/**
 * The order of the checks matters: during a search, and after a failed one, the sheet may hold
 * members or a query that must not show through.
 */
const membershipList = ({ loading, error, members, q }: MembershipSheet): Markup => {
  if (loading) return html`<p class="note">Recherche…</p>`
  if (error) return html`<p class="note danger" role="alert">${error}</p>`
  if (members.length > 0) return html`${members.map(memberBlock)}`
  // With no members and no error, the query tells apart a search not yet begun from one that found
  // nobody.
  const empty = q.trim() === "" ? "Tapez un nom, un numéro ou un téléphone" : "Aucun adhérent trouvé"
  return html`<p class="note">${empty}</p>`
}

export const membershipSheet = (_till: Till, sheet: MembershipSheet): Markup =>
  sheetShell({
    title: "Cotisation",
    subtitle: "Encaisser une échéance d’adhésion",
    body: html`
      <label class="menu-search cut">
        ${glyph("search")}
        <input id="adh-q" type="search" autocomplete="off" aria-label="Rechercher un adhérent"
          placeholder="Nom, numéro d’adhérent ou téléphone…" value="${sheet.q}">
      </label>
      <div id="adh-list" class="found-list" role="status">${membershipList(sheet)}</div>
    `,
  })

const show = (till: Till, sheet: MembershipSheet, found: Partial<MembershipSheet>): void => {
  Object.assign(sheet, found)
  till.redraw("adh-list", membershipList(sheet))
}

const search = async (till: Till, sheet: MembershipSheet, isCurrent: () => boolean): Promise<void> => {
  const text = sheet.q.trim()
  // An emptied field clears the earlier members without asking the server.
  if (text === "") return show(till, sheet, { members: [], loading: false, error: "" })
  show(till, sheet, { loading: true, error: "" })
  const { shopQuery } = till.settings
  // A `shopQuery` that isn't empty has to bring its own "?", so the search text joins it with "&".
  // "léo" is sent as `q=l%C3%A9o`.
  const address = `/api/memberships/till${shopQuery}${shopQuery === "" ? "?" : "&"}q=${encodeURIComponent(text)}`
  try {
    const { j } = await till.register.ask(address)
    // The query may have changed while the server was answering. A late answer would replace the
    // newer result, so it is dropped, and so is a late failure below.
    if (!isCurrent()) return
    const { members } = j as { readonly members?: ReadonlyArray<Membership> }
    const error = j.ok ? "" : j.message || "Les adhésions ne répondent pas pour le moment."
    show(till, sheet, { members: members?.slice(0, MOST_FOUND) ?? [], loading: false, error })
  } catch {
    if (isCurrent()) show(till, sheet, { members: [], loading: false, error: "Le serveur ne répond pas." })
  }
}

export const openMemberships = (till: Till): void => {
  till.open({ kind: "adh", q: "", members: [], loading: false, error: "" })
  till.focusSoon("adh-q")
}

export const typeMembershipQuery = (till: Till, { value = "" }: { readonly value?: string }): void => {
  const sheet = openSheetOf(till, "adh")
  if (sheet === null) return
  // Stored before the pause, because `search` reads the text from the sheet when it finally runs.
  sheet.q = value
  searchSoon(till, sheet, PAUSE_MILLIS, (isCurrent) => search(till, sheet, isCurrent))
}

/** Puts a due on the ticket, where it is paid like everything else. */
export const addMembershipDue = (till: Till, argument: string): void => {
  // The last colon parts the id from the position, so an id may hold colons itself: "m1:0" gives
  // "m1" and 0.
  const colon = argument.lastIndexOf(":")
  const member = openSheetOf(till, "adh")?.members.find(({ id }) => id === argument.slice(0, colon))
  const line = member && duesOf(member)[Number(argument.slice(colon + 1)) || 0]?.line
  const { ticket } = till.state
  if (!member || !line || ticket === null) return
  const ref = String(line.ext?.ref ?? "")
  // The reference identifies the due, not its name or price. It is the same value that goes into
  // `ext` below, which is how a second tap is recognised.
  if (ticket.lines.some(({ ext }) => ext?.kind === "adh" && ext.ref === ref)) {
    till.toast("Cette échéance est déjà sur le ticket", "error")
    return
  }
  const name = (line.name || "Cotisation").slice(0, 80)
  // Cents become euros here: 12000 gives a price of 120.
  const due = { id: "ext:adh", catId: "__ext", name, price: r2((line.unitCents ?? 0) / 100) }
  till.state.sheet = null
  addItemLine(till, due, { fields: { vat: line.vat ?? 0, ext: { kind: "adh", ref } }, ignoreStock: true })
  till.toast(`${member.name} : ${name} ajoutée`, "success")
}
