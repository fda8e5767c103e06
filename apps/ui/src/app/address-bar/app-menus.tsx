import { IconButton } from "@ferrune/interface/kit"
import { named } from "@ferrune/interface/runtime"
import { APP_MENUS } from "@ferrune/protocol"
import type { RegionProps } from "../rules.ts"

/** One button for all menus, and one for each, which unfold beside it. */
export const AppMenus = ({ send }: Pick<RegionProps, "send">) => (
  <div class="app-menus">
    <IconButton
      icon="more"
      label="Menu"
      aria-haspopup="menu"
      {...named("App.appMenu")}
      onClick={() => send({ _tag: "ClickedAppMenu", menu: null })}
    />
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
