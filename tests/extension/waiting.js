export const failure = (promise) =>
  promise.then(
    () => "no failure",
    ({ message }) => message,
  )

export const until = async (test) => {
  for (let tries = 0; tries < 600; tries++) {
    const found = await test()
    if (found) return found
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  throw new Error(`Waited in vain for ${test}`)
}

/** The pages of the tests have such a title; until they load, a tab is named by its address. */
export const complete = (id) =>
  until(async () => {
    const tab = await chrome.tabs.get(id)
    return tab.status === "complete" && tab.title.startsWith("Page ") && tab
  })
