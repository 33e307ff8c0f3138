/**
 * Small models that answer fixed questions about a text with probabilities. The scripted ones are sure
 * of the option that the text names, else of the last one; they say yes to a text with that word in it.
 */
import { z } from "zod";
import type { Exchange } from "./exchange.ts";
import { parseJson } from "./json.ts";
import { schemaRefusal } from "./request-check.ts";
import type { Service } from "./service.ts";

/**
 * `yes` and `judge` both build on it; the options not picked share the remaining 0.1.
 */
const SURE = 0.9;

const text = z.string().min(1);
/**
 * A meaning may be null, but an empty string is refused.
 */
const Meaning = text.nullable();
const instructions = text;

/**
 * Strict at each level with named members, so a misspelt one is refused. Questions are keyed by
 * name, and the answers come back under the same keys.
 */
const SystemOneBody = z.strictObject({
  model: text,
  state: z.union([z.string(), z.record(z.string(), z.unknown()), z.array(z.unknown())]),
  questions: z.record(
    text,
    z.discriminatedUnion("type", [
      z.strictObject({
        type: z.literal("noul"),
        instructions,
        criteria: z.strictObject({ true: Meaning, false: Meaning }).optional(),
      }),
      z.strictObject({
        type: z.literal("choice"),
        instructions,
        criteria: z.record(text, Meaning),
      }),
      z.strictObject({ type: z.literal("score"), instructions, criteria: z.array(text).min(2) }),
    ]),
  ),
  keep_alive: text.optional(),
});

const description = text.optional();
const name = text;

/**
 * Here questions are a list and carry their names inside, so answers keep the order of the list.
 */
const OpenAiBody = z.strictObject({
  model: text,
  input: z.string(),
  questions: z.array(
    z.discriminatedUnion("type", [
      z.strictObject({ type: z.literal("predicate"), name, instructions }),
      z.strictObject({
        type: z.literal("choice"),
        name,
        instructions,
        choices: z.array(z.strictObject({ value: text, description })).min(2),
      }),
      z.strictObject({
        type: z.literal("score"),
        name,
        instructions,
        levels: z.array(z.strictObject({ label: text, description })).min(2),
      }),
    ]),
  ),
});

export function systemOne(exchange: Exchange, errorBody: Service["errorBody"]): void {
  answer(exchange, errorBody, SystemOneBody, ({ model, state, questions }) => {
    // A structured state is searched as its JSON text, so its keys can name an option as well as
    // its values.
    const about = typeof state === "string" ? state : JSON.stringify(state);
    const answers = Object.entries(questions).map(([key, question]) => {
      const { type } = question;
      if (type === "noul") return [key, { type, noul: yes(about) }];
      // For a choice the keys of `criteria` are the options and their meanings play no part; for a
      // score the criteria themselves are.
      const options = type === "score" ? question.criteria : Object.keys(question.criteria);
      const judged = judge(about, options);
      // Scores are keyed by position, choices by option: three levels give the keys 0, 1 and 2.
      const named = options.map((option, place) => [
        type === "score" ? place : option,
        judged.probabilities[place],
      ]);
      const probabilities = Object.fromEntries(named);
      // False for a score, and spreading false adds no member.
      const choice = type === "choice" && { choice: options[judged.likeliest] };
      return [key, { type, ...choice, confidence: SURE, probabilities }];
    });
    return { model, answers: Object.fromEntries(answers) };
  });
}

/**
 * Decides like `systemOne` but reports differently: probabilities form a list of value and
 * probability, and neither the pick nor a confidence is named.
 */
export function openAiDecisions(exchange: Exchange, errorBody: Service["errorBody"]): void {
  answer(exchange, errorBody, OpenAiBody, ({ model, input, questions }) => ({
    model,
    answers: questions.map((question) => {
      const { type, name } = question;
      if (type === "predicate") return { type, name, probability: yes(input) };
      const options =
        type === "choice"
          ? question.choices.map(({ value }) => value)
          : question.levels.map(({ label }) => label);
      const judged = judge(input, options);
      const probabilities = judged.probabilities.map((probability, place) => ({
        value: type === "score" ? place : options[place],
        probability,
      }));
      return { type, name, probabilities };
    }),
  }));
}

/**
 * Shared by both formats: it checks the body, logs and sends a refusal, or adds the usage to what
 * `decide` returns. `decide` runs only on a body that the schema accepts.
 */
function answer<Body>(
  exchange: Exchange,
  errorBody: Service["errorBody"],
  schema: z.ZodType<Body>,
  decide: (body: Body) => object,
): void {
  const refusal = schemaRefusal(schema, exchange.body);
  if (refusal) {
    exchange.log.complaint = refusal.message;
    exchange.json(errorBody(refusal), refusal.status);
    return;
  }
  // Input is estimated at four characters of raw request text per token, rounded up.
  const usage = { input_tokens: Math.ceil(exchange.log.text.length / 4), output_tokens: 1 };
  exchange.json({ ...decide(schema.parse(parseJson(exchange.log.text))), usage });
}

/**
 * Matches the whole word in any case: "Yes!" gives 0.9, "yesterday" about 0.1.
 */
const yes = (about: string) => (/\byes\b/i.test(about) ? SURE : 1 - SURE);

/**
 * The first option in list order that occurs in the text wins, not the first in the text, and case
 * matters. Of three options with the second named, the probabilities are about 0.05, 0.9 and 0.05.
 */
function judge(about: string, options: readonly string[]) {
  const named = options.findIndex((option) => about.includes(option));
  const likeliest = named === -1 ? options.length - 1 : named;
  // `Math.max` avoids a division by zero when there is a single option.
  const rest = (1 - SURE) / Math.max(1, options.length - 1);
  return { likeliest, probabilities: options.map((_, at) => (at === likeliest ? SURE : rest)) };
}
