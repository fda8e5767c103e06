/** An interface document goes nowhere else. Chromium pauses no request for our own files, so it is kept from within. */
export const stayOnDocument = (): void =>
  navigation.addEventListener("navigate", (event) => {
    const place = (url: string) => url.replace(/[?#].*/s, "")
    if (event.downloadRequest === null && place(event.destination.url) !== place(location.href)) event.preventDefault()
  })
