/*
 * Defines what the model may send to the browser tool: one flat object with an action and the
 * fields that the actions share. Steps of a batch reuse those fields with a smaller set of
 * actions. There are two variants, and the larger one adds the choice among several browsers.
 * Fields are optional in the schema, so whether an action has what it needs is checked when it
 * runs.
 */
import { z } from "zod";

/**
 * What a step of a batch may do. `batch` isn't among them, so batches can't be nested, and neither
 * are `open` and `close`, so a step works in a tab that exists already.
 */
const STEP_ACTIONS = ["navigate", "back", "click", "type", "key", "scroll", "select"] as const;
const ACTIONS = [
  "open",
  "navigate",
  "back",
  "read",
  "find",
  "click",
  "type",
  "key",
  "scroll",
  "select",
  "screenshot",
  "tabs",
  "close",
  "batch",
] as const;

/** The fields that a step of a batch shares with a call. */
const step = {
  summary: z
    .string()
    .optional()
    .describe("For what changes something: its effect in a short sentence."),
  url: z.string().optional().describe("For open and navigate."),
  tab: z.int().optional().describe("The tab's number, from open or tabs."),
  ref: z.int().optional().describe("An element of the latest read or find."),
  x: z
    .number()
    .optional()
    .describe("With y, a point of the latest screenshot in CSS pixels, instead of ref."),
  y: z.number().optional(),
  text: z.string().optional().describe("What to type."),
  replace: z.boolean().optional().describe("Typing replaces what the field holds."),
  submit: z.boolean().optional().describe("Press Enter after typing."),
  keys: z.array(z.string()).optional().describe('A chord, such as ["Enter"] or ["Meta","a"].'),
  dy: z.number().optional().describe("Pixels to scroll; positive is down."),
  option: z.string().optional().describe("The option to select, by its text or value."),
  count: z.int().optional().describe("2 for a double click."),
};

/**
 * The value and the type share a name, so one import serves for parsing and for typing.
 */
export const BrowserStep = z.object({ action: z.enum(STEP_ACTIONS), ...step });
export type BrowserStep = z.infer<typeof BrowserStep>;

/** Where people have one browser. */
export const SingleBrowserInput = z.object({
  action: z.enum(ACTIONS),
  ...step,
  query: z.string().optional().describe("For find: text to look for in elements."),
  /** Models do send fractions, which do no harm. */
  from: z
    .number()
    .optional()
    .meta({ type: "integer", description: "For read: where in the page's text to go on." }),
  steps: z
    .array(BrowserStep)
    .optional()
    .describe(
      "For batch: up to 30 steps that run in order, each in its own tab if it names one. They stop at the first that fails, and the page is read once after the last.",
    ),
});

/**
 * Replaces the action list with one that also has "browsers", and keeps the other fields as they
 * are.
 */
export const BrowserInput = SingleBrowserInput.extend({
  action: z.enum([...ACTIONS, "browsers"]),
  browser: z
    .string()
    .optional()
    .describe(
      "A browser's name from browsers, only when the person asks for a particular one. It stays for the chat.",
    ),
});
/**
 * Input parsed with `SingleBrowserInput` fits this type as well, because its actions are a subset
 * and `browser` may be missing. Code behind the schemas can therefore use one type for both.
 */
export type BrowserInput = Omit<z.infer<typeof BrowserInput>, "browser"> & {
  readonly browser?: string | undefined;
};
