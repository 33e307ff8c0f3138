import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["{packages/*/src,src,test,tools}/**/*.test.ts"],
    testTimeout: 20_000,
  },
});
