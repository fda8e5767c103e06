import { defineConfig } from "vitest/config"

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "unit",
          isolate: false,
          testTimeout: 20_000,
          unstubGlobals: true,
          unstubEnvs: true,
          restoreMocks: true,
          include: ["{packages,apps}/**/*.test.{ts,tsx}"],
        },
      },
      {
        test: {
          name: "browser",
          include: ["tests/**/*.test.ts"],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          maxWorkers: 2,
          // A busy machine gets a second try, which the report marks; on one's own machine a race shows at once.
          retry: process.env.CI ? 1 : 0,
        },
      },
    ],
  },
})
