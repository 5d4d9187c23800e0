import { svelte } from "@sveltejs/vite-plugin-svelte";
import { svelteTesting } from "@testing-library/svelte/vite";
import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [svelte(), svelteTesting()],
        test: { name: "ui", include: ["tests/ui/**/*.test.ts"], environment: "happy-dom" },
      },
      {
        test: {
          name: "program",
          include: ["tests/program/**/*.test.ts"],
          testTimeout: 30_000,
          hookTimeout: 30_000,
        },
      },
      { test: { name: "faults", include: ["tests/faults/**/*.test.ts"], testTimeout: 0 } },
    ],
  },
});
