import { IconButton } from "@ferrune/interface/kit"
import { named } from "@ferrune/interface/runtime"
import { APP_MENUS } from "@ferrune/protocol"
import type { RegionProps } from "../rules.ts"

/** All menus in one. */
export const AppMenuButton = ({ send }: Pick<RegionProps, "send">) => (
  <IconButton
    icon="more"
    label="Menu"
    aria-haspopup="menu"
    {...named("App.appMenu")}
    onClick={() => send({ _tag: "ClickedAppMenu", menu: null })}
  />
)

/** Beside it stands a button for each menu. */
export const AppMenus = ({ send }: Pick<RegionProps, "send">) => (
  <div class="app-menus">
    <AppMenuButton send={send} />
    <span>
      {APP_MENUS.map((menu) => (
        <button
          key={menu}
          type="button"
          class="ink"
          aria-haspopup="menu"
          {...named(`App.appMenu.${menu}`)}
          onClick={() => send({ _tag: "ClickedAppMenu", menu })}
        >
          {menu}
        </button>
      ))}
    </span>
  </div>
)
