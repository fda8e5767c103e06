/*
 * Declares the header to the till: the functions that draw its regions, those that answer its
 * verbs, and what runs once at the start. The menu verbs share the one field `state.menu`, so
 * opening a menu closes the one before. Changing tab goes through a check of its own, since some
 * views need a ticket.
 */
import { startPaying } from "../payment/collecting.ts"
import type { Menu, View } from "../state.ts"
import type { Till, TillModule } from "../till.ts"
import { headerView, openMenu } from "./header-view.ts"
import { trainingBanner } from "./training-banner.ts"

/**
 * Makes the handler for one menu. From `null` the verb opens it, from the same menu it closes it,
 * and from another it switches over.
 */
const toggle = (menu: Menu) => (till: Till) => {
  till.state.menu = till.state.menu === menu ? null : menu
  till.render()
}

const closeMenu = (till: Till): void => {
  till.state.menu = null
  till.render()
}

/**
 * `satisfies` makes sure that each entry is a `View`, but not that all views are listed, so a new
 * one has to be added by hand. The wider string type lets `includes` take an unchecked value.
 */
const VIEWS: ReadonlyArray<string> = ["floor", "order", "pay", "waiting"] satisfies ReadonlyArray<View>

const showTab = (till: Till, view: string): void => {
  const { state } = till
  const needsTicket = view === "order" || view === "pay"
  // The view arrives as plain text from the verb, so it is checked before the cast below. A
  // refused tab changes nothing and doesn't poll.
  if (!VIEWS.includes(view) || (needsTicket && state.ticket === null)) return
  state.view = view as View
  // What other tills did meanwhile.
  void till.register.poll()
  state.catalogue.open = false
  // On the payment tab `startPaying` takes over, and this function doesn't render itself.
  if (view === "pay") startPaying(till)
  else till.render()
}

const changeTheme = (till: Till): void => {
  // On a page that offers no toggle, the tap just closes the menu.
  till.environment.window.__toggleTheme?.()
  closeMenu(till)
}

/** In the shared demo inside another page, another kind of shop is another address. */
const followDemoKind = (till: Till): void => {
  const { settings, environment } = till
  if (!settings.embeddedDemo) return
  // Listens on the root rather than on the select, so the listener outlives any render that
  // replaces the banner.
  environment.document.getElementById("pos-root")?.addEventListener("change", ({ target }) => {
    const shop = settings.boot.shops?.find(({ id }) => id === target.value)
    // Changes from other fields reach the root as well. Only the presence of the attribute counts,
    // not its content.
    if (target.getAttribute("data-demo-shop") === null || shop === undefined) return
    till.go(`/app/pos?shop=${encodeURIComponent(shop.id)}&embed=1`)
  })
}

export const header: TillModule = {
  screens: {
    banner: trainingBanner,
    header: headerView,
    band: (till) => till.addOns.markup("topBand"),
    menu: openMenu,
  },
  verbs: {
    tab: showTab,
    theme: changeTheme,
    apps: toggle("apps"),
    acctmenu: toggle("acct"),
    shopmenu: toggle("shop"),
    staffmenu: toggle("staff"),
    "apps-close": closeMenu,
    "acct-close": closeMenu,
    "shop-close": closeMenu,
    "staff-close": closeMenu,
  },
  start: followDemoKind,
}
