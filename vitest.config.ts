import { availableParallelism } from "node:os";
import { svelte } from "@sveltejs/vite-plugin-svelte";
import { svelteTesting } from "@testing-library/svelte/vite";
import { defineConfig } from "vitest/config";
import { texts } from "./ui/text/vitePlugin.ts";

// Time limits only guard against hangs: a busy machine must not reach them.
const hang = 300_000;

export default defineConfig({
  test: {
    // A test of the whole program keeps a browser, the core and the service busy.
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
    projects: [
      {
        plugins: [texts(), svelte(), svelteTesting()],
        test: {
          name: "ui",
          include: ["tests/ui/**/*.test.ts"],
          setupFiles: "tests/ui/setUp.ts",
          environment: "happy-dom",
          testTimeout: hang,
        },
      },
      {
        test: {
          name: "program",
          include: ["tests/program/**/*.test.ts"],
          testTimeout: hang,
          hookTimeout: hang,
          expect: { poll: { timeout: 90_000 } },
        },
      },
      { test: { name: "faults", include: ["tests/faults/**/*.test.ts"], testTimeout: 0 } },
    ],
  },
});
