chrome.commands.onCommand.addListener((keys, tab) =>
  globalThis.ferruneKey(JSON.stringify([keys, Date.now(), tab?.windowId])),
)

// Downloads are shown by our own interface.
chrome.downloads.setUiOptions({ enabled: false })

const tellOfNotice = (...news) => globalThis.ferruneNotice?.(JSON.stringify(news))
chrome.notifications.onClicked.addListener((id) => tellOfNotice(id, "click", -1))
chrome.notifications.onButtonClicked.addListener((id, button) => tellOfNotice(id, "click", button))
chrome.notifications.onClosed.addListener((id) => tellOfNotice(id, "close", -1))

const { cookies } = chrome.contentSettings
globalThis.letUseCookies = async (rules) => {
  await cookies.clear({})
  await Promise.all(rules.map((rule) => cookies.set(rule)))
}
// Chromium keeps these rules over a restart, but this page begins without any.
letUseCookies([])
