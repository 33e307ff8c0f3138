/*
 * Pins both content security policies: the app's by its directive count and its two ends, the
 * artifacts' as exact text.
 */
import { expect, test } from "vitest";
import { APP_CSP, artifactRuntimeCsp } from "./app.ts";

test("pages of the app can't be framed, and artifacts reach no network", () => {
  expect(APP_CSP.split("; ")).toHaveLength(13);
  expect(APP_CSP).toMatch(/^default-src 'self'; .*; frame-ancestors 'none'$/);
  // The given origin must land in both `script-src` and `style-src`.
  expect(artifactRuntimeCsp("'self'")).toBe(
    "sandbox allow-scripts; default-src 'none'; " +
      "script-src 'self' 'unsafe-inline' 'unsafe-eval' blob:; style-src 'self' 'unsafe-inline'; " +
      "img-src data: blob:; font-src data:; connect-src 'none'; form-action 'none'; base-uri 'none'",
  );
});
