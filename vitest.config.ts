import { availableParallelism } from "node:os"
import { defineConfig } from "vitest/config"
import { BUNDLING, readyMade } from "./scripts/ready-made.ts"

/** No test takes that long but one that hangs, also where other work keeps all processors busy. */
const LIMIT_MS = 120_000

/** Bundles once what every test file would bundle again. An old Node.js can't run the sources, and leaves that to the files. */
const bundledOnce = {
  name: "bundled once",
  load: (id: string) => (process.features.typescript && BUNDLING.test(id) ? readyMade(id) : undefined),
}

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [bundledOnce],
        test: {
          name: "unit",
          isolate: false,
          testTimeout: LIMIT_MS,
          unstubGlobals: true,
          unstubEnvs: true,
          restoreMocks: true,
          include: ["{packages,apps}/**/*.test.{ts,tsx}"],
        },
      },
      {
        plugins: [bundledOnce],
        test: {
          name: "browser",
          include: ["tests/**/*.test.ts"],
          globalSetup: "tests/set-up.ts",
          testTimeout: LIMIT_MS,
          hookTimeout: LIMIT_MS,
          // A browser that is tested keeps about three processors busy.
          maxWorkers: Math.ceil(availableParallelism() / 3),
          // A test that passes the second time leaves nothing but the message of the first.
          chaiConfig: { truncateThreshold: 0 },
        },
      },
    ],
  },
})
