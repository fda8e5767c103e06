// Stands in for the program that talks to USB security keys: the test that it belongs to answers.
import { text } from "node:stream/consumers"

const response = await fetch(process.env.FERRUNE_TEST_KEYS ?? "", { method: "POST", body: await text(process.stdin) })
process.stdout.write(await response.text())
