import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["{packages/*/src,src,ui,test,tools}/**/*.test.ts"],
    testTimeout: 20_000,
    // Test files of one worker share what they import, which takes longer than most tests do.
    isolate: false,
  },
});
