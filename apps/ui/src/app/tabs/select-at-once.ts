import { mount } from "@ferrune/interface/runtime"
import { ProfileId, TabId } from "@ferrune/protocol"
import { order } from "../../bridge/index.ts"

/** Sends the selection of a tab or profile before the click reaches its row, and before anything is drawn. */
export const SelectAtOnce = mount("tabs/SelectAtOnce", (element, _: {}) => {
  let last: string | undefined
  const clicked = ({ target, button, detail }: MouseEvent) => {
    const chosen =
      target instanceof Element && button === 0
        ? target.closest<HTMLElement>("[data-select-tab], [data-select-profile]")
        : null
    const { selectTab, selectProfile } = chosen?.dataset ?? {}
    // The second click of a double click would hand the keyboard to the page just as the name field takes it.
    const isAgain = detail > 1 && selectTab === last
    last = selectTab
    if (isAgain) return
    if (selectTab !== undefined) order({ _tag: "SelectTab", id: TabId.make(selectTab) })
    else if (selectProfile !== undefined) order({ _tag: "SelectProfile", id: ProfileId.make(selectProfile) })
  }
  element.addEventListener("click", clicked, { capture: true })
  return { end: () => element.removeEventListener("click", clicked, { capture: true }) }
})
