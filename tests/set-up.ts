import { buildDrivenBrowser } from "./driver.ts"

/** Once for all files. */
export default async (): Promise<void> => {
  process.env.FERRUNE_DRIVEN_BROWSER = await buildDrivenBrowser()
}
