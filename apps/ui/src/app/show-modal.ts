import { mount } from "@ferrune/interface/runtime"

/** Lays a dialog over the whole document, and tells when Escape asks to close it. */
export const ShowModal = mount("app/ShowModal", (element, _: {}, tell: (fact: "cancelled") => void) => {
  const cancel = (event: Event) => {
    event.preventDefault()
    tell("cancelled")
  }
  element.addEventListener("cancel", cancel)
  if (element instanceof HTMLDialogElement) element.showModal()
  return { end: () => element.removeEventListener("cancel", cancel) }
})
