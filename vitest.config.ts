import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["{packages/*/src,src,ui,test,tools}/**/*.test.ts"],
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // Browsers, displays and shells of a busy machine fail now and then for reasons of their own.
    // The output marks a test that needed more than one try.
    retry: 3,
    // Test files of one worker share what they import, which takes longer than most tests do.
    isolate: false,
  },
});
