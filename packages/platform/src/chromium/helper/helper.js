/** On some keyboards the digits' keys type signs, such as the minus that zooms out. */
const signOf = async (digit) => (await navigator.keyboard.getLayoutMap()).get(`Digit${digit}`)

chrome.commands.onCommand.addListener(async (keys, tab) => {
  const [digit] = /\d$/.exec(keys) ?? []
  const sign = digit && (await signOf(digit).catch(() => undefined))
  globalThis.ferruneKey(JSON.stringify([keys, sign, tab?.windowId]))
})

// Downloads are shown by our own interface.
chrome.downloads.setUiOptions({ enabled: false })

const tellOfNotice = (...news) => globalThis.ferruneNotice?.(JSON.stringify(news))
chrome.notifications.onClicked.addListener((id) => tellOfNotice(id, "click", -1))
chrome.notifications.onButtonClicked.addListener((id, button) => tellOfNotice(id, "click", button))
chrome.notifications.onClosed.addListener((id) => tellOfNotice(id, "close", -1))
