import type { SearchResult } from "../../agent/tool-services.ts";
import { decodeEntities } from "../../html/html-entities.ts";
import { arr, num, parseJson, rec, str, strings } from "../../loose-values.ts";
import { plural } from "../../tools/code/text-lines.ts";
import { clean, withoutTags } from "../clean-text.ts";
import { isoDate } from "../iso-date.ts";
import { API_HEADERS, addressOf, keylessEngine, type ReadResults } from "./keyless-engine.ts";

const SITE = "https://stackoverflow.com";

export const stackExchange = (endpoint: string) =>
  keylessEngine({
    id: "stack-exchange",
    name: "Stack Overflow",
    calledInFailures: "Stack Exchange",
    family: "stack-exchange",
    gapMs: 1_000,
    kind: "api",
    limits: [429, 502],
    ask: ({ query }) => {
      const order = { order: "desc", sort: "relevance" };
      const url = addressOf(endpoint, { ...order, q: query, site: "stackoverflow", pagesize: "8" });
      return { url, init: { headers: API_HEADERS } };
    },
    read,
  });

function read(body: string): ReadResults {
  const answer = rec(parseJson(body));
  return {
    results: arr(answer.items).flatMap((item) => readItem(rec(item)) ?? []),
    refusal: refusalOf(answer),
    pauseMs: (num(answer.backoff) ?? 0) * 1000,
  };
}

function refusalOf(answer: Readonly<Record<string, unknown>>): string | undefined {
  const isUsedUp = answer.error_name === "throttle_violation" || answer.quota_remaining === 0;
  return isUsedUp ? "Stack Exchange's daily allowance for this address is used up" : undefined;
}

function readItem(item: Readonly<Record<string, unknown>>): SearchResult | undefined {
  const title = clean(decodeEntities(str(item.title) ?? ""), 200);
  const question = num(item.question_id);
  if (title === "" || question === undefined) return undefined;
  const isAnswer = item.item_type === "answer";
  const answer = isAnswer ? num(item.answer_id) : undefined;
  const passage = clean(decodeEntities(withoutTags(str(item.excerpt) ?? "")), 380);
  const published = isoDate(num(item.creation_date));
  return {
    title,
    url: answer ? `${SITE}/a/${answer}` : `${SITE}/questions/${question}`,
    snippet: `${isAnswer ? "Answer" : "Question"} (${factsOf(item)}). ${passage}`.trim(),
    source: "Stack Overflow",
    ...(published && { published }),
  };
}

function factsOf(item: Readonly<Record<string, unknown>>): string {
  const tags = strings(item.tags).slice(0, 5);
  return [
    plural(num(item.answer_count) ?? 0, "answer"),
    ...(item.has_accepted_answer ? ["one accepted"] : []),
    `score ${num(item.score) ?? 0}`,
    ...(tags.length > 0 ? [`tags: ${tags.join(", ")}`] : []),
  ].join(", ");
}
