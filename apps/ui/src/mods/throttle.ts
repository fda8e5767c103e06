/** Passes on the first value at once, and of those that follow within the interval the last one when that ends. */
export const makeThrottle = <Value>(interval: number, pass: (value: Value) => void) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let pending: { readonly value: Value } | undefined

  const passPending = (): void => {
    if (pending === undefined) return
    const { value } = pending
    pending = undefined
    pass(value)
  }

  return {
    give: (value: Value) => {
      pending = { value }
      if (timer !== undefined) return
      passPending()
      timer = setTimeout(() => {
        timer = undefined
        passPending()
      }, interval)
    },
    end: () => {
      clearTimeout(timer)
      passPending()
    },
  }
}
