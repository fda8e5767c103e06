/*
 * Starts the till in a real browser page, with an environment made from the page's own globals and
 * a notice function that writes into the page.
 */
import type { TillEnvironment } from "../environment.ts"
import { TillRuntime } from "../runtime.ts"

// What a register's own page gives the till besides a browser's window.
const showNotice = (message: string, kind: string): void => {
  const notice = document.getElementById("notice")
  if (notice !== null) Object.assign(notice, { textContent: message, className: `toast ${kind}` })
}

/**
 * Browser functions such as fetch fail when called as methods of another object, hence the binding
 * to the window.
 */
const page = {
  window: Object.assign(window, { zintToast: showNotice }),
  document,
  navigator,
  history,
  location,
  localStorage,
  sessionStorage,
  fetch: fetch.bind(window),
  setInterval: setInterval.bind(window),
  setTimeout: setTimeout.bind(window),
  clearTimeout: clearTimeout.bind(window),
  requestAnimationFrame: requestAnimationFrame.bind(window),
  crypto,
}

TillRuntime(page as unknown as TillEnvironment, (question) => confirm(question))
