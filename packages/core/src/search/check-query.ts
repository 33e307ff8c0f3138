import { oneLine } from "./clean-text.ts";
import { SearchUnavailable } from "./search-unavailable.ts";

const MAX_CHARS = 400;
/** Shorter values are found in harmless texts. */
const MIN_SECRET_CHARS = 8;

const SECRET_SHAPES = [
  // An API key as OpenAI and many others write it.
  /\bsk-[\w-]{20,}/,
  // GitHub's tokens, the older and the fine-grained ones.
  /\bgh[pousr]_[A-Za-z0-9]{30,}/,
  /\bgithub_pat_\w{30,}/,
  // The id of an AWS access key.
  /\bAKIA[A-Z0-9]{16}\b/,
  /\bxox[baprs]-[A-Za-z0-9-]{10,}/,
  // A JSON Web Token.
  /\beyJ[\w-]{7,}\.[\w-]{10,}\.[\w-]{10,}/,
  /-----BEGIN (?:[A-Z0-9]+ )*PRIVATE KEY-----/,
];

/** The query on one line. Fails with what is wrong with it, before anybody else sees it. */
export function checkQuery(raw: string, secretValues: readonly string[] = []): string {
  const query = oneLine(raw);
  if (query.length < 2) throw refusal("The query is empty.");
  if (query.length > MAX_CHARS) {
    throw refusal(
      `The query is too long (${query.length} characters; the limit is ${MAX_CHARS}). Search for the few words that matter.`,
    );
  }
  refuseSecrets(query, secretValues);
  return query;
}

export function refuseSecrets(text: string, secretValues: readonly string[]): void {
  const values = secretValues.map(oneLine).filter(({ length }) => length >= MIN_SECRET_CHARS);
  const holdsSecret =
    SECRET_SHAPES.some((shape) => shape.test(text)) || values.some((value) => text.includes(value));
  if (!holdsSecret) return;
  throw refusal(
    "The query contains what looks like a credential, so it was not sent. Search without keys, tokens or passwords.",
  );
}

const refusal = (message: string) => new SearchUnavailable("failed", message);
