/*
 * Pins down the wording people see for sign-ins, paired phones and screen lock mistakes. The tests
 * call the pure functions and the schema directly, so no page is drawn.
 */
import { expect, test } from "vitest";
import { clientLabel } from "./client-label.ts";
import { phoneDetail, phoneName } from "./paired-phone.ts";
import { screenLockSchema } from "./screen-lock-schema.ts";

/**
 * Names Chrome and Safari besides Edg, so it comes out as Edge only if that pattern is tried
 * first.
 */
const edge =
  "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0 Safari/537.36 Edg/130.0";
const firefoxOnAndroid = "Mozilla/5.0 (Android 14; Mobile; rv:130.0) Gecko/130.0 Firefox/130.0";

// The last row has neither a known browser nor a known system, so the label is the bare fallback
// without "on". The desktop row gives a platform name instead of a browser's user agent.
test.each([
  ["web", edge, "Edge on Windows"],
  ["extension", firefoxOnAndroid, "Velmora for Firefox on Android"],
  ["desktop", "darwin", "Velmora Desktop on macOS"],
  ["web", "curl/8", "Browser"],
] as const)("a sign-in of kind %s is named by what it says of itself", (kind, agent, label) => {
  expect(clientLabel(kind, agent)).toBe(label);
});

test("a phone without a telling name is called after its person", () => {
  // The name is just the kind of device, so it tells nobody whose phone it is and the person's
  // first name is put before it.
  const phone = { name: "iPhone", model: "iPhone 17", appVersion: "2.1" };
  expect(phoneName(phone, "Ada Lovelace")).toBe("Ada’s iPhone");
  expect(phoneName({ ...phone, name: "phone", model: "Pixel" })).toBe("Phone");
  expect(phoneName({ ...phone, name: " Work phone " }, "Ada")).toBe("Work phone");
  expect(phoneDetail(phone)).toBe("iPhone 17 · Velmora 2.1");
});

test.each([
  [{ kind: "pin", secret: "123", confirm: "123" }, { secret: "Use 4 to 8 digits." }],
  [{ kind: "pin", secret: "1234", confirm: "1235" }, { confirm: "The PINs don’t match." }],
  [{ kind: "password", secret: "12345", confirm: "12345" }, { secret: "At least 6 characters." }],
  [
    { kind: "pin", current: "", secret: "1234", confirm: "1234" },
    { current: "Enter the one you use now." },
  ],
])("a new screen lock is checked before it is sent: %j", (values, problems) => {
  // Input that passes has no error, so it gives an empty list instead of failing here.
  const issues = screenLockSchema.safeParse(values).error?.issues ?? [];
  // Turns the issues into field and message pairs. The comparison is of the whole object, so an
  // extra complaint fails too: "123" typed twice must report its length and say nothing about the
  // confirmation.
  expect(Object.fromEntries(issues.map(({ path, message }) => [path[0], message]))).toEqual(
    problems,
  );
});
