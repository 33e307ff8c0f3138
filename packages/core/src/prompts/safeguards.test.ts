/*
 * Checks when a safeguards block is produced and what its template yields, using a small override
 * in place of the full text.
 */
import { SafeguardsSettings } from "@velmora/protocol/settings";
import { expect, test } from "vitest";
import { safeguardsBlock } from "./safeguards.ts";

test("safeguards follow the settings and the person's choice", () => {
  const text = "<!-- if:sexual -->s<!-- endif --><!-- if:younger -->y<!-- endif -->{{crisis}}.";
  const overrides = new Map([["safeguards.full", text]]);
  const system = SafeguardsSettings.parse({ crisisResources: " 112 " });
  const block = (settings: typeof system, person: "inherit" | "on" | "off") =>
    safeguardsBlock(settings, person, "full", overrides);
  // The parsed settings leave safeguards off and `inherit` follows them; the person's `on` or
  // `off` wins over the setting either way.
  expect(block(system, "inherit")).toBeNull();
  // The `younger` passage is dropped, and the spaces around 112 are trimmed.
  expect(block(system, "on")?.text).toBe("s; you can mention: 112.");
  expect(block({ ...system, enabled: true }, "off")).toBeNull();
  const younger = { ...system, profile: "younger" as const, crisisResources: "" };
  expect(block(younger, "on")?.text).toBe("sy.");
  // A different profile and text must show in the hash.
  expect(block(younger, "on")?.hash).not.toBe(block(system, "on")?.hash);
});
