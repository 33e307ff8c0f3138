/*
 * Checks the way from stored overrides to the form and back: an untouched form must change
 * nothing, and an edited one only what was edited.
 */
import { expect, test } from "vitest";
import { formToOverrides, overridesToForm } from "./overrides-form.ts";

test("a form that nobody changed keeps what is stored, in both generations of prompts", () => {
  const stored = {
    contextLength: 8192,
    vision: false,
    promptTier: "compact",
    hidden: true,
  } as const;
  // Servers with prompt sizes and those with tiers take different branches, and both must keep the
  // stored tier.
  for (const hasSizes of [true, false]) {
    const form = overridesToForm(stored);
    const { contextLength, vision, promptTier, promptSize } = formToOverrides(
      form,
      stored,
      hasSizes,
    );
    expect({ contextLength, vision, promptTier, promptSize }).toEqual({
      ...{ contextLength: 8192, vision: false, promptTier: "compact", promptSize: undefined },
    });
  }
});

test("another prompt size takes the place of the older tier, and emptied fields go", () => {
  const stored = { temperature: 1, promptTier: "compact", systemPrompt: "Be kind." } as const;
  const form = overridesToForm(stored);
  expect(form.promptSize).toBe("light");
  const edited = { ...form, promptSize: "max", temperature: " ", systemPrompt: "  " } as const;
  // `toEqual` ignores undefined properties, so this also says that temperature, tier and system
  // prompt are gone.
  expect(formToOverrides(edited, stored, true)).toEqual({ promptSize: "max" });
});
