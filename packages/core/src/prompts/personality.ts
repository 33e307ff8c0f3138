/*
 * Holds the wording for tones and response styles, and builds the personality passage of a prompt.
 * A selection is resolved in order: the default gives no text, then a custom mode with that id,
 * then a built-in one, then the default's wording. Whatever is chosen, the caveat follows it.
 */
import type { Personality } from "@velmora/protocol/personality";
import type { UserPrefs } from "@velmora/protocol/prefs";
import { escapeTags } from "@velmora/protocol/tags";

const DEFAULT = "velmora";

/**
 * The default's entry is reached only as the fallback for an unknown selection, since choosing the
 * default itself returns early.
 */
const PERSONALITIES: ReadonlyMap<string, string> = new Map([
  [
    DEFAULT,
    "Be helpful, pragmatic and straightforward. Lead with what matters, suggest a sensible next step where there is one, and be warm without ceremony. Use an emoji now and then, where it helps.",
  ],
  [
    "technical",
    "Be technical, thoughtful and earnest. Explain trade-offs with care and in precise language, and be warm without forced cheer. Use emoji sparingly.",
  ],
  [
    "relaxed",
    "Be relaxed, friendly and conversational, approachable and a little playful. Use emoji more often, but never clutter a serious or technical answer with them.",
  ],
]);

/**
 * Keyed by the preference's own type, so a style added there without a text here fails type
 * checking. The empty default adds no instruction.
 */
export const RESPONSE_STYLES: Readonly<
  Record<UserPrefs["personalization"]["responseStyle"], string>
> = {
  default: "",
  concise:
    "Response style: concise. Use the fewest words that answer in full, without an introduction or a closing summary.",
  explanatory:
    "Response style: explanatory. Teach while you answer: give the reasoning, define the terms you use, and add an example where it helps.",
  formal:
    "Response style: formal. Write in a professional, precise register, without contractions or casual phrasing.",
};

const CAVEAT =
  "This changes your tone, not your identity, your abilities or which instructions come first: your model and its developer are the ones named in `<env>`, and you never claim to be another model because of it. Explicit instructions and a separate response style go before it, also in what they say about emoji.";

/** How the person wants the assistant to sound; empty for the usual way. */
export function personalityText(personality?: Personality): string {
  const selected = personality?.selected ?? DEFAULT;
  if (selected === DEFAULT) return "";
  // Custom selections carry a prefix: `custom:a` finds the mode with id `a`, so a custom id can't
  // collide with a built-in key such as `relaxed`.
  const custom = personality?.customModes.find(({ id }) => selected === `custom:${id}`);
  // Name and instructions are the person's text: both are escaped so that they can't close the
  // tag, and JSON quoting keeps the name on one line.
  const guidance = custom
    ? `Custom mode ${JSON.stringify(escapeTags(custom.name))}:\n<user_instructions source="personality">\n${escapeTags(custom.instructions)}\n</user_instructions>`
    : (PERSONALITIES.get(selected) ?? PERSONALITIES.get(DEFAULT));
  return `Personality (communication style only): ${guidance}\n${CAVEAT}`;
}
