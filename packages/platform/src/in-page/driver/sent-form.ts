import type { SentForm } from "../../shared/sent-form.ts"

/** Sends it from this document, in place of the one that it was filled in. */
export const sendForm = ({ url, isForNewTab, encoding, charset, fields }: SentForm): void => {
  const form = document.createElement("form")
  const target = isForNewTab ? "_blank" : "_self"
  Object.assign(form, { action: url, method: "post", target, enctype: encoding, acceptCharset: charset })
  // Nobody is to take it for a form of this address.
  form.rel = "noreferrer"
  form.addEventListener("formdata", ({ formData }) => {
    for (const { name, value, file } of fields) {
      if (file) formData.append(name, new File([Uint8Array.fromBase64(value)], file.name, { type: file.type }))
      else formData.append(name, value)
    }
  })
  document.documentElement.append(form)
  form.submit()
  form.remove()
}
