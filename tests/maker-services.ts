/*
 * Runs one local HTTP server that plays two services, told apart by the host name a request
 * carries. Requests enter at #answer, which sets the mood on its own page, shows tabs a page, and
 * records everything else before handing it to #reply. The mood bends only what #reply sends, so
 * tabs keep working in each mood. Chat messages and support threads are kept in the instance and
 * grow with each post.
 */
import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { json } from "node:stream/consumers"
import { pipeline } from "node:stream/promises"
import { setTimeout as wait } from "node:timers/promises"
import { articlePage, managementPage, moodsPage, ORGANISATION, otherPage, SITES, signInPage } from "./maker-pages.ts"

/** How the services answer what the browser itself asks. */
const MOODS = ["usual", "slow", "wrong", "redirecting", "endless", "signed-out", "failing"] as const
/**
 * Derived from the list, so a new mood is at once allowed here, linked on the mood page and
 * accepted by its path. Without a branch in #reply it answers like "usual".
 */
export type Mood = (typeof MOODS)[number]

export interface Received {
  readonly method: string
  readonly host: string
  readonly path: string
  readonly cookies: string
  readonly scope: string
  readonly origin: string
  readonly body: unknown
}

/**
 * Where the redirecting mood points. A request for it is recorded whatever it accepts, so a
 * redirect that was followed shows up in received.
 */
const CAUGHT = "/caught"
/** Longer than a panel waits, but not than an answer of the assistant may take. */
const SLOWNESS_MS = 40_000
const HTML = { "content-type": "text/html; charset=utf-8" }

/**
 * Two of these lack read, which is what the fixed unread count of 2 in the answer refers to;
 * change them together.
 */
const NOTICES = [
  { title: "Facture F-1041 en retard", href: "/manage/accounting/invoicing/invoices" },
  { title: "Nouveau message de Mme Arnaud", href: "/manage/chat" },
  { title: "Sauvegarde terminée", read: true, href: null },
]

const RECORDS = [
  { label: "Clients", title: "Mme Arnaud", sub: "Mariage en juin", href: "/manage/crm/contacts/clients/12" },
  { label: "Clients", title: "Hôtel du Quai", sub: "Petits déjeuners", href: "/manage/crm/contacts/clients/15" },
  { label: "Factures", title: "F-1041", sub: "312,40 €", href: "/manage/accounting/invoicing/invoices/1041" },
]

const grouped = (query: string) => {
  // Looks in title and sub but not in the label: "quai" finds one record, "factures" none. An
  // empty query is contained in every text and so finds all three.
  const found = RECORDS.filter(({ title, sub }) => `${title} ${sub}`.toLowerCase().includes(query.toLowerCase()))
  // Map.groupBy keeps the order in which labels first appear, so the groups follow the order of
  // RECORDS.
  return [...Map.groupBy(found, ({ label }) => label)].map(([label, items]) => ({ label, items }))
}

/**
 * Stands in for the maker's management and support services: two hosts of one local server, each with its own sign-in.
 * `received` lists what the browser asked by itself.
 */
export class MakerServices {
  mood: Mood = "usual"
  /**
   * Filled before the reply is made, so a request that is answered late, wrongly or without end is
   * already in here.
   */
  readonly received: Array<Received> = []
  readonly #messages: Array<{ readonly role: string; readonly content: string }> = []
  readonly #threads: Array<{ readonly id: string; readonly subject: unknown }> = []
  readonly #server = createServer((request, response) => {
    // Rejections of the async handler end up here, for instance when a posted body is not JSON.
    // Destroying the response ends the connection, where the client would otherwise go on waiting.
    this.#answer(request, response).catch((cause: unknown) => {
      console.error(cause)
      response.destroy()
    })
  })

  static async start(port = 0): Promise<MakerServices> {
    const services = new MakerServices()
    // Port 0 lets the system choose a free one. The address is null until the server listens, so
    // the getters below work only after this wait.
    await once(services.#server.listen(port, "127.0.0.1"), "listening")
    return services
  }

  stop(): void {
    // close alone only refuses new connections; an endless answer or a slow one would keep the
    // server open, so the remaining ones are cut.
    this.#server.close().closeAllConnections()
  }

  get #port(): number {
    return (this.#server.address() as AddressInfo).port
  }

  /**
   * Uses the numeric address while support uses localhost. Browsers keep cookies by host and not
   * by port, so one server can hold two separate sign-ins.
   */
  get manage(): string {
    return `http://127.0.0.1:${this.#port}`
  }

  get support(): string {
    return `http://localhost:${this.#port}/`
  }

  /** What `FERRUNE_SERVICES` must hold for the browser to use them. */
  get setting(): string {
    // support ends in a slash already, so "docs" becomes the support address followed by "docs/",
    // the path for which #showPage has the article.
    const apps = ["design", "catalogue", "share", "pos", "outils", "docs"].map((app) => [app, `${this.support}${app}/`])
    const pages = { appsPage: `${this.support}apps/`, zintGuide: `${this.support}zint/` }
    return JSON.stringify({ manageOrigin: this.manage, support: this.support, ...Object.fromEntries(apps), ...pages })
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { headers, method = "GET" } = request
    // The Host header decides url.hostname, and that alone separates management from support
    // further down.
    const url = new URL(request.url ?? "/", `http://${headers.host}`)
    const isSignedIn = headers.cookie?.includes("session=") === true
    const [, mood] = /^\/stand-in\/(.+)/.exec(url.pathname) ?? []
    if (url.pathname.startsWith("/stand-in")) {
      this.mood = MOODS.find((known) => known === mood) ?? this.mood
      response.writeHead(200, HTML).end(moodsPage(MOODS, this.mood))
      return
    }
    // A tab accepts more than one type, and is never sent to where a redirect of ours leads.
    const isAsked = ["application/json", "text/html"].includes(headers.accept ?? "") || url.pathname === CAUGHT
    if (!isAsked) return this.#showPage(url, isSignedIn, response)
    // Only a POST has its body read. For other methods it stays undefined, by which #supportAnswer
    // tells listing threads from adding one.
    const body = method === "POST" ? await json(request) : undefined
    this.received.push({
      method,
      host: url.hostname,
      path: url.pathname + url.search,
      cookies: headers.cookie ?? "",
      scope: String(headers["x-manage-scope"] ?? ""),
      origin: headers.origin ?? "",
      body,
    })
    await this.#reply(url, body as Readonly<Record<string, unknown>>, isSignedIn, request, response)
  }

  #showPage(url: URL, isSignedIn: boolean, response: ServerResponse): void {
    const { pathname, searchParams } = url
    // Without a cookie the spread adds nothing, so a plain redirect leaves the sign-in untouched.
    const go = (location: string, cookie?: string) =>
      response.writeHead(302, { location, ...(cookie && { "set-cookie": cookie }) }).end()
    const signIn = "session=1; Path=/; HttpOnly; SameSite=Lax"
    if (url.hostname === "localhost") {
      if (pathname === "/sso") return void go(searchParams.get("next") ?? "/", signIn)
      return void response
        .writeHead(200, HTML)
        .end(pathname === "/docs/" ? articlePage() : otherPage(pathname === "/" ? "Support" : pathname.slice(1)))
    }
    // Has to come before the check of the sign-in, since this is the request that brings it about.
    if (pathname === "/manage/login" && searchParams.has("ok")) return void go("/manage", signIn)
    if (!isSignedIn) return void response.writeHead(200, HTML).end(signInPage())
    if (pathname === "/api/manage/switch") return void go(`/manage/s/${searchParams.get("ws")}`)
    // Carries the sign-in over to the other host: its "/sso" sets a cookie there and goes on to
    // next. Encoding keeps a next that has a query of its own in one parameter.
    if (pathname === "/api/manage/designer-sso") {
      return void go(`${this.support}sso?next=${encodeURIComponent(searchParams.get("next") ?? "/")}`)
    }
    response.writeHead(200, HTML).end(managementPage(url))
  }

  async #reply(
    url: URL,
    body: Readonly<Record<string, unknown>>,
    isSignedIn: boolean,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    const send = (value: unknown, status = 200) =>
      response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(value))
    // Only delays: the request then goes on and gets the usual answer. The moods that follow come
    // before the sign-in check, so they answer alike whether or not the browser is signed in.
    if (this.mood === "slow") await wait(SLOWNESS_MS)
    if (this.mood === "wrong") return void send({ hello: "world" })
    if (this.mood === "failing") return void send({}, 500)
    if (this.mood === "redirecting")
      return void response.writeHead(302, { location: new URL(CAUGHT, this.support).href }).end()
    if (this.mood === "endless") return sendWithoutEnd(response)
    if (!isSignedIn || this.mood === "signed-out") return void send({}, 401)
    if (url.pathname.startsWith("/manage")) {
      return void response.writeHead(200, HTML).end(managementPage(url))
    }
    const value =
      url.hostname === "localhost" ? this.#supportAnswer(url, body) : this.#managementAnswer(url, body, request)
    // undefined stands for a path that neither service knows and becomes a 404 with an empty
    // object.
    send(value ?? {}, value === undefined ? 404 : 200)
  }

  #managementAnswer(
    { pathname, searchParams }: URL,
    body: Readonly<Record<string, unknown>>,
    { headers }: IncomingMessage,
  ) {
    const query = searchParams.get("q") ?? ""
    // A missing scope, or one that fits no key, counts as the first site.
    const site = SITES.find(({ key }) => key === headers["x-manage-scope"]) ?? SITES[0]
    switch (pathname.replace("/api/manage/", "")) {
      case "notifications":
        return { scope: `${ORGANISATION}:${site?.id}`, unread: 2, items: NOTICES }
      case "search":
        return { groups: grouped(query) }
      case "space-search":
        return {
          sites: SITES.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase())).map(
            ({ id, name, host }) => ({ id, name, host, tenantId: ORGANISATION }),
          ),
          tenants: [{ id: ORGANISATION, name: "Groupe du Port" }],
        }
      case "velde-chat":
        // Any operation other than "history" is taken as a new message.
        if (body.operation === "history") return { messages: this.#messages }
        return { answer: this.#talk(String(body.message), Array.isArray(body.images)) }
    }
    return undefined
  }

  #talk(message: string, hasPicture: boolean): string {
    // The answer depends on the message alone, so a test can foretell it: "Bonjour" gives "Vous
    // avez écrit 7 caractères."
    const answer = `Vous avez écrit ${message.length} caractères${hasPicture ? " et joint une capture" : ""}.`
    this.#messages.push({ role: "user", content: message }, { role: "assistant", content: answer })
    return answer
  }

  #supportAnswer({ pathname }: URL, body: Readonly<Record<string, unknown>> | undefined) {
    const tenant = { id: ORGANISATION, label: "Groupe du Port" }
    if (pathname === "/api/me") {
      const user = { id: "u-7", name: "Claire Morvan", firstName: "Claire", email: "claire@boulangerie.example" }
      return { signedIn: true, role: "Gérante", user, tenant, scope: { all: false, tenantId: tenant.id } }
    }
    if (pathname !== "/api/espace") return undefined
    if (body === undefined) return { tenantId: tenant.id, threads: this.#threads }
    // Numbered by the length of the list before the push, so the first thread is "demande-1".
    const thread = { id: `demande-${this.#threads.length + 1}`, subject: body.subject }
    this.#threads.push(thread)
    return { ok: true, thread }
  }
}

/**
 * Blanks may precede any JSON value, so a reader finds no error and no end. The pipeline makes the
 * next 65,536 only when the connection takes them, which keeps memory flat. It can end only by
 * failing, as when the client leaves, so that rejection is swallowed.
 */
const sendWithoutEnd = async (response: ServerResponse): Promise<void> => {
  response.writeHead(200, { "content-type": "application/json" })
  const blanks = function* () {
    while (true) yield " ".repeat(65_536)
  }
  await pipeline(blanks, response).catch(() => {})
}

// Run directly, it prints the setting and goes on serving, as the open server keeps the process
// alive.
if (import.meta.main) console.log((await MakerServices.start()).setting)
