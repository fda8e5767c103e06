/** Counts signs as they are drawn, where spaces collapse. */
export class DrawnSigns {
  /** How many there are so far. */
  length = 0
  /** A space counts only once something follows it on its line. */
  space: "None" | "Due" | "Barred" = "Barred"
  #last = "\n"

  begin(): void {
    this.length = 0
    this.space = "Barred"
    this.#last = "\n"
  }

  add(sign: string): void {
    this.length += 1
    this.#last = sign
  }

  /** One that keeps its place, whatever stands around it. */
  write(sign: string): void {
    this.add(sign)
    this.space = sign === "\n" ? "Barred" : "None"
  }

  writeSpace(): void {
    if (this.space !== "None") return
    this.add(" ")
    this.space = "Due"
  }

  endLine(): void {
    if (this.space === "Due") this.length -= 1
    this.space = "Barred"
  }

  breakLine(): void {
    this.endLine()
    if (this.#last !== "\n") this.add("\n")
  }
}
