/*
 * Each row runs answerWithProblem with one participant, one model string and optional settings
 * laid over the defaults, and expects the exact refusal text, or null when the model may answer.
 * The texts are repeated here, so a change of wording in the code fails these rows.
 */
import { DEFAULT_COOP_SETTINGS } from "@velmora/protocol/coop";
import { expect, test } from "vitest";
import { answerWithProblem } from "./answer-with.ts";

const people = {
  host: { id: "account:host", kind: "account", role: "host" },
  account: { id: "account:ann", kind: "account", role: "editor" },
  peer: { id: "peer:bob", kind: "peer", role: "editor" },
} as const;

const NOT_A_MODEL = "That isn’t a model to answer with.";
const GUESTS_OWN = "That model is a guest’s own.";
const NOT_SHARED = "The host doesn’t share their models in this session.";
const NOT_AGREED = "The host hasn’t agreed to send this session to guests’ own models.";
const ONLY_OWN = "Only your own models answer as yours.";

test.each<[keyof typeof people, string, string | null, object?]>([
  ["host", "gpt", NOT_A_MODEL],
  ["host", "host:a/b", null],
  ["host", "own:peer-bob/a/b", GUESTS_OWN],
  ["account", "host:a/b", null],
  ["account", "host:a/b", NOT_SHARED, { shareModels: false }],
  ["account", "host:peer-bob/a/b", GUESTS_OWN],
  ["account", "own:a/b", null],
  ["account", "own:a/b", NOT_AGREED, { allowGuestModels: false }],
  ["account", "own:peer-bob/a/b", GUESTS_OWN],
  ["peer", "own:peer-bob/a/b", null],
  ["peer", "own:peer-eve/a/b", ONLY_OWN],
  ["peer", "own:a/b", ONLY_OWN],
])("%s asks for %s", (who, value, problem, settings = {}) => {
  // Rows without an override need both switches on by default: "host:a/b" and "own:a/b" pass for
  // the account only then.
  const shared = { ...DEFAULT_COOP_SETTINGS, ...settings };
  expect(answerWithProblem(value, people[who], shared)).toBe(problem);
});
