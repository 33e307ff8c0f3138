/*
 * Runs a set of questions over one or many texts with a decision model, and reports the answers as
 * text. The questions are converted and validated once; then the texts go to the injected
 * `decide`, a few at a time, and a failure stays with its own text. One text gets the full account
 * of its answers, several get a tally and two lines each, worded by the helpers in
 * `decision-texts.ts`. The call as a whole fails only for bad input, a stop, or when no text got a
 * result.
 */
import { DecideInput, type DecideResult, DecisionQuestionType } from "@velmora/protocol/decisions";
import { z } from "zod";
import { cutText } from "../../cut-text.ts";
import { mapAtMost } from "../../map-at-most.ts";
import { messageOf } from "../../message-of.ts";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { full, itemLines, tally } from "./decision-texts.ts";

const MAX_ITEMS = 200;
/**
 * How many texts are with the decision model at the same time.
 */
const AT_ONCE = 6;
/**
 * Only what is sent is cut to this length; the result keeps the whole text for its excerpt.
 */
const ITEM_CHARS = 20_000;

/** Answers the questions about one text; fails with a sentence. */
export type Decide = (input: DecideInput, signal: AbortSignal) => Promise<DecideResult>;

/**
 * These bounds are wider than some types allow. A score with eleven levels passes here and is
 * refused later, when `run` parses with `DecideInput`.
 */
const Question = z.looseObject({
  name: z
    .string()
    .regex(/^[A-Za-z0-9_.-]{1,40}$/)
    .optional()
    .describe('A short name for the answer ("topic"); q1, q2… when absent.'),
  type: DecisionQuestionType,
  question: z.string().min(1).max(2_000),
  options: z
    .array(z.string().min(1).max(300))
    .min(2)
    .max(26)
    .optional()
    .describe("choice: the options; score: the levels, lowest first. Not for yesno."),
});

/**
 * Both `items` and `text` may be absent as far as the schema goes, so `run` has to check that
 * there is something to judge.
 */
const Input = z.looseObject({
  items: z
    .array(z.string().min(1))
    .max(MAX_ITEMS)
    .optional()
    .describe("The texts to judge, each on its own (up to 200)."),
  text: z.string().min(1).optional().describe("One text to judge, instead of `items`."),
  questions: z.array(Question).min(1).max(8),
});

/** What became of one text. */
export type Decided =
  | { readonly item: string; readonly result: DecideResult; readonly error?: undefined }
  | { readonly item: string; readonly error: string; readonly result?: undefined };

export const createDecideTool = ({ decide }: { readonly decide: Decide }): AgentTool =>
  defineTool({
    name: "Decide",
    description: DESCRIPTION,
    input: Input,
    compactExample: {
      items: ["<text>", "<text>"],
      questions: [{ type: "choice", question: "<question>?", options: ["<option>", "<option>"] }],
    },
    readOnly: true,
    concurrent: true,
    run: async ({ items: several = [], text, questions: asked }, { signal }) => {
      const refuse = (sentence: string) => textOutput(sentence, true);
      // `items` win when both are given; `text` counts only when they are absent or empty.
      const items = several.length > 0 || text === undefined ? several : [text];
      if (items.length === 0)
        return refuse("Give the texts to judge as `items`, or one as `text`.");
      // Checks the questions before any text is sent, so a mistake in them costs no model call.
      // `decideItem` supplies the real `state` for each text later.
      const request = DecideInput.safeParse({ state: "", questions: asked.map(toQuestion) });
      if (!request.success) {
        return refuse(request.error.issues.map(({ message }) => message).join(" "));
      }
      const { questions } = request.data;

      // Turns a throw into an `error` entry instead of rejecting, so one bad text doesn't cost the
      // others their answers.
      const decideItem = async (item: string): Promise<Decided> => {
        try {
          // After a stop, texts still waiting for their turn fail here without calling the model.
          signal.throwIfAborted();
          const state = cutText(item, ITEM_CHARS);
          return { item, result: await decide({ state, questions }, signal) };
        } catch (error) {
          return { item, error: messageOf(error) };
        }
      };
      const decided = await mapAtMost(AT_ONCE, items, decideItem);
      // Comes before the results are read: after a stop, the aborted texts would otherwise be
      // reported as failures of the model.
      if (signal.aborted) return refuse("Stopped.");
      const answered = decided.flatMap(({ result }) => result ?? []);
      const [first] = answered;
      // No text got a result. `items` isn't empty at this point, so the first entry exists, and
      // its error speaks for the rest.
      if (!first) return refuse(`The decision model failed: ${decided[0]?.error}`);

      // Taken from the first text with a result and used for the whole report.
      const by = `${first.source.label} (${first.source.provider})`;
      // Goes by the number of texts, so `items` with a single entry gets the full form as well.
      if (decided.length === 1) {
        const answers = first.answers.map((answer) => full(answer, questions));
        return textOutput([...answers, "", `Decided by ${by} in ${first.ms} ms.`].join("\n"));
      }
      const failed = decided.length - answered.length;
      return textOutput(
        [
          `${answered.length} of ${decided.length} decided by ${by}${failed > 0 ? `, ${failed} failed` : ""}.`,
          ...tally(questions, answered),
          "",
          ...itemLines(questions, decided),
        ].join("\n"),
      );
    },
  });

/** An option can say what it means after a colon. */
function toOption(text: string) {
  // Splits at the first colon if 1 to 60 characters stand before it: "bug: it broke" gives the
  // value `bug` and the description "it broke". ": odd" has nothing before its colon, so there is
  // no match and the whole text is the value. The `s` flag lets a description span lines.
  const [, value, description] = /^([^:]{1,60}):(.*)$/s.exec(text) ?? [];
  return value === undefined ? { value: text } : { value, description: description?.trim() };
}

/**
 * A missing name comes from the position in the list, so an unnamed third question is `q3` even
 * when the first two have names. Options given with a `yesno` are dropped, not refused.
 */
function toQuestion({ name, type, question, options }: z.infer<typeof Question>, index: number) {
  return {
    name: name ?? `q${index + 1}`,
    type,
    instructions: question,
    ...(type !== "yesno" && { options: options?.map(toOption) }),
  };
}

const DESCRIPTION = descriptionLines(
  "Sorts or judges texts with the decision model. For each text it answers your questions with the likeliest option and its probability, in about a tenth of a second per text, without you reading them.",
  "- Use it to triage or filter many things at once: issues, emails, log lines, search results, files, rows. Pass them as `items`, up to 200, and read only the ones that matter. `text` is for one.",
  '- Each question is `yesno` (answered with the probability of yes), `choice` (one of `options`) or `score` (a level among `options`, lowest first). An option can say what it means after a colon ("bug: something that worked and broke").',
  "- Up to 8 questions per call; they all apply to every item. Write each question so it can be answered from the item alone.",
  "- It answers only with options and probabilities, never with text or reasons. A probability near 0.5 means that it isn't sure: look at those yourself.",
);
