/*
 * Holds the rows of the modules drawer as plain data, sorted into groups, and gives them out in
 * the order in which they are shown. A row names its page and what must hold for it to be offered,
 * but decides nothing: the drawer checks the need and the role's access when it draws. All rows
 * are built once and shared between calls, so they are read-only.
 */
import type { Shape } from "../markup/shapes.ts"

/** A page of the back office that the modules drawer leads to. */
export interface ModuleRow {
  readonly shape: Shape
  readonly label: string
  /**
   * A path from the root, not a short name: the access rules match against it, and the drawer
   * compares it with the current page to mark the row.
   */
  readonly address: string
  /**
   * Shown small under the label, unless the role may only read the page; then a note about that
   * takes its place.
   */
  readonly line: string
  /** A feature of the establishment, or what else must hold for the page to be of use. */
  readonly needs: string
  /** Opens beside the till. */
  readonly apart: boolean
}

/**
 * A short address is put under the till's own path, so "digest" becomes "/app/pos/digest", while
 * one with a leading slash, such as "/app/sync", stays as it is. With `needs` left out the row
 * depends on no feature, just on the role's access.
 */
const row = (shape: Shape, label: string, address: string, line: string, needs = "", apart = false): ModuleRow => ({
  shape,
  label,
  address: address.startsWith("/") ? address : `/app/pos/${address}`,
  line,
  needs,
  apart,
})

/**
 * The digest and the cash drawer need no feature, so this group shows even in an establishment
 * without a kitchen screen, a floor or online orders.
 */
const SERVICE = [
  row("dashboard", "Résumé du jour", "digest", "Chiffres et activité du service"),
  row("send", "Écran cuisine", "kitchen", "Suivre les préparations en direct", "kitchen", true),
  row("clock", "Réservations", "reservations", "Planning et tables attendues", "floor"),
  row("people", "File d'attente", "waitlist", "Gérer les clients sans réservation", "floor"),
  row("wallet", "Caisse / espèces", "cashdrawer", "Mouvements et fond de caisse"),
  row("bag", "Commandes en ligne", "online-orders", "Centraliser les commandes web", "onlineMenu", true),
]

/**
 * Both rows need a feature, so without courts and memberships the whole group disappears.
 */
const CLUB = [
  row("clock", "Planning des terrains", "terrains", "Réserver un terrain, parties ouvertes, encaisser", "courts"),
  row("people", "Adhérents", "adhesions", "Adhésions, cotisations et licences", "memberships"),
]

/**
 * One feature can open several rows: "slots" brings both the sessions and the expected visitors,
 * "accessControl" both the scanner and the passages.
 */
const TICKETING = [
  row("grid", "Plan de salle", "plan-de-salle", "Choisir les places d'une séance", "seating"),
  row("clock", "Séances et jauges", "jauges", "Dates, horaires et places restantes", "slots"),
  row("people", "Attendus", "attendus", "Qui vient aujourd'hui", "slots"),
  row("tag", "Billets", "billets", "Tarifs et billets vendus", "ticketing"),
  row("check", "Scanner les billets", "scan", "Contrôler un billet à l'entrée", "accessControl"),
  row("lock", "Contrôle d'accès", "access", "Entrées et passages en direct", "accessControl"),
  row("card", "Pass et abonnements", "passes", "Cartes, abonnements et passages", "passes"),
  row("people", "Pass partenaires", "partners", "Pass vendus par vos partenaires", "partnerPasses"),
  row("people", "Groupes", "groupes", "Scolaires, groupes et devis", "groups"),
  row("wallet", "Régie", "regie", "Recettes publiques et justificatifs", "regie"),
  row("bag", "Vente en ligne", "/app/billetterie-web", "Billetterie sur votre site", "onlineTickets", true),
]

/**
 * "retail" and "boutique" are settings of the till, not entries in its features, and
 * "catalogueManage" also asks for retail. A shop that is retail but no boutique gets the stock
 * rows without exchanges or alterations. Addresses below "stock/" fall under a rule for
 * "/app/pos/stock" unless a longer one matches.
 */
const SHOP = [
  row("shop", "Catalogue", "catalogue", "Fiches produit complètes : photos, prix, stock", "catalogueManage"),
  row("box", "Stock", "stock", "Quantités par article et par taille", "retail"),
  row("box", "Réception de marchandise", "stock/reception", "Entrer une livraison fournisseur", "retail"),
  row("check", "Inventaire", "stock/inventaire", "Compter le stock en rayon", "retail"),
  row("tag", "Étiquettes", "stock/etiquettes", "Imprimer prix et codes-barres", "retail"),
  row("transfer", "Transferts", "stock/transferts", "Envoyer du stock vers un autre magasin", "retail"),
  row("chart", "Rapports de stock", "stock/rapports", "Valeur du stock, ventes et ruptures", "retail"),
  row("percent", "Soldes, tarifs et remises", "tarifs-remises", "Prix barrés, soldes et motifs de remise", "retail"),
  row("gift", "Bons cadeaux et avoirs", "vouchers", "Vendre et retrouver un bon", "retail"),
  row("transfer", "Échanges", "echange", "Reprendre un article contre un autre", "boutique"),
  row("pen", "SAV", "retouches", "Retouches, cordonnier et pressing", "boutique"),
  row("bag", "Mises de côté", "mises-de-cote", "Articles réservés pour un client", "boutique"),
  row("receipt", "Commandes client", "commandes", "Articles commandés pour un client", "boutique"),
  row("bag", "Retraits web", "retraits", "Commandes en ligne à remettre", "retail"),
  row("card", "Chèques différés", "cheques-differes", "Chèques à encaisser plus tard", "retail"),
  row("receipt", "Factures", "factures", "Facture sur un ticket encaissé", "retail"),
  row("chart", "Ventes par vendeur", "vendeurs", "Chiffre, panier moyen et commissions par vendeur", "boutique"),
  row("printer", "Périphériques", "peripheriques", "Imprimante, lecteur et tiroir", "retail"),
]

/**
 * Customer accounts and the kitchen analysis depend on features; the other rows are there for any
 * kind of establishment.
 */
const STEERING = [
  row("gift", "Clients & fidélité", "clients", "Profils, points et avantages"),
  row("chart", "Performance équipe", "performance", "Résultats par collaborateur"),
  row("receipt", "Historique ventes", "history", "Retrouver tickets et règlements"),
  row("wallet", "Comptes clients", "comptes-clients", "Paiements différés, avances et relevés", "customerAccounts"),
  row("chart", "Analyse cuisine", "kds-analytics", "Délais et performance KDS", "kitchen"),
  row("bell", "Alertes", "alerts", "Incidents et actions à traiter"),
]

/**
 * The drawer looks for exactly "/carte" to add the shop's slug to the link, so a change to that
 * address must be made there too.
 */
const GUESTS = [
  row("layout", "Éditeur de salle", "floor-editor", "Configurer tables et zones", "floor"),
  row("grid", "Carte client (QR)", "/carte", "Voir la carte comme un client", "onlineMenu", true),
  row("pen", "Apparence carte", "carte-design", "Personnaliser la carte digitale", "onlineMenu"),
  row("grid", "QR carte", "qr", "Créer et imprimer les QR codes", "onlineMenu", true),
  row("layout", "Postes de cuisine", "stations", "Configurer les écrans de production", "kitchen"),
]

/**
 * "manager" is answered from the role of whoever is signed in, not from the establishment. "stock"
 * is a feature of its own, apart from "retail". The addresses outside "/app/pos" are not reached
 * by an access rule for that path.
 */
const ADMINISTRATION = [
  row("sliders", "Réglages établissement", "setup", "Paramètres généraux du point de vente"),
  row("bag", "Boutique en ligne", "/app/sync", "Catalogue et stock reliés au site", "stock"),
  row("shop", "Établissements", "shops", "Gérer les différents sites"),
  row("people", "Équipe", "team", "Membres, rôles et accès"),
  row("clock", "Pointage", "timeclock", "Entrées, sorties et temps travaillé"),
  row("lock", "Accès aux modules", "modules", "Ce que chaque profil voit et modifie", "manager"),
  row("clock", "Horaires", "hours", "Heures d'ouverture du site"),
  row("sliders", "Réglages de la caisse", "/app/reglages-caisse", "Moyens de paiement, noms des onglets, échanges"),
]

export interface ModuleGroup {
  readonly name: string
  readonly line: string
  readonly rows: ReadonlyArray<ModuleRow>
}

/**
 * Only the heading depends on the argument: a boutique and any other shop get the same rows, and
 * the needs of each row sort out which remain. A group without offered rows is dropped by the
 * drawer, so none has to be left out here.
 */
export const moduleGroups = (boutique: boolean): ReadonlyArray<ModuleGroup> => [
  { name: "Service", line: "Opérations en cours", rows: SERVICE },
  { name: "Club", line: "Adhérents et terrains", rows: CLUB },
  { name: "Billetterie", line: "Séances, billets et accès", rows: TICKETING },
  boutique
    ? { name: "Boutique", line: "Stock, prix et services client", rows: SHOP }
    : { name: "Magasin", line: "Stock, prix et ventes", rows: SHOP },
  { name: "Pilotage", line: "Suivi et relation client", rows: STEERING },
  { name: "Expérience client", line: "Salle, carte et parcours", rows: GUESTS },
  { name: "Administration", line: "Établissement et équipe", rows: ADMINISTRATION },
]
