/**
 * In each process, the first document to be laid out waits for Chromium's own styles and for fonts. In one that is kept ready
 * this is a blank document, and not the page.
 */
export const layOut = (): void => {
  const sample = document.createElement("div")
  sample.innerHTML = `<h1>a</h1><p style="font-family: Arial">a <b>a</b> <a href="#">a</a></p><svg></svg>
    <p style="font-family: sans-serif">a<button>a</button><input><textarea>a</textarea></p><table><tr><td>a</table>`
  document.body.append(sample)
  sample.getBoundingClientRect()
  sample.remove()
}
