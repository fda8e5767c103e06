import type { PagePort } from "../../shared/page-port.ts"

/**
 * Chromium ends every payment request of a controlled frame at once, which shops take for their customer's wish. Elsewhere it says that
 * it knows no such way to pay, and they show their own form.
 */
export const refusePayments = ({ replace, apply }: PagePort): void => {
  if (!globalThis.PaymentRequest) return
  replace(PaymentRequest.prototype, "show", async (native, self, args) => {
    try {
      return await apply(native, self, args)
    } catch (error) {
      if (!(error instanceof DOMException) || error.name !== "AbortError") throw error
      throw new DOMException("The payment method is not supported.", "NotSupportedError")
    }
  })
}
