import { z } from "zod";

export const CUSTOM_PERSONALITY_MAX = 4000;
export const CUSTOM_PERSONALITY_LIMIT = 20;

/** A personality that the person wrote; chosen as `custom:` and its id. */
export const CustomPersonality = z.object({
  id: z.string().regex(/^[A-Za-z0-9_-]{1,64}$/),
  name: z.string().trim().min(1, "Give the mode a name.").max(80),
  instructions: z.string().trim().min(1, "Say how it should answer.").max(CUSTOM_PERSONALITY_MAX),
});
export type CustomPersonality = z.infer<typeof CustomPersonality>;

const PRESETS = ["velmora", "technical", "relaxed"];

/** How the assistant communicates in new conversations. */
export const Personality = z
  .object({
    selected: z
      .string()
      // A preset from another version falls back to the default.
      .overwrite((id) => (id.startsWith("custom:") || PRESETS.includes(id) ? id : "velmora"))
      .regex(/^(?:velmora|technical|relaxed|custom:[A-Za-z0-9_-]{1,64})$/)
      .default("velmora"),
    customModes: z.array(CustomPersonality).max(CUSTOM_PERSONALITY_LIMIT).default([]),
  })
  .refine(
    ({ customModes }) => new Set(customModes.map(({ id }) => id)).size === customModes.length,
    {
      path: ["customModes"],
      error: "Custom mode ids must be unique.",
    },
  )
  .refine(
    ({ selected, customModes }) =>
      !selected.startsWith("custom:") || customModes.some(({ id }) => selected === `custom:${id}`),
    { path: ["selected"], error: "Choose an existing custom mode." },
  );
export type Personality = z.infer<typeof Personality>;
