/*
 * Asks a decision model which of the known topics a web search query is about. The question is
 * built once from `TOPICS`, and the answer counts only if its type, its probability and its value
 * all hold up; otherwise the result is null.
 */
import type { DecisionQuestion } from "@velmora/protocol/decisions";
import type { DecisionModels, SearchInput } from "../agent/tool-services.ts";

export type SearchTopic = NonNullable<SearchInput["topic"]>;

/**
 * The limit itself is enough: 0.6 gives the topic, 0.59 gives null.
 */
const SURE = 0.6;

const TOPICS: Readonly<Record<SearchTopic, string>> = {
  news: "Current events: recent news, announcements, results, releases, prices or anything that changes from day to day.",
  dev: "Programming: code, errors, libraries, frameworks, tools, APIs or software development.",
  general: "Anything else: facts, how-tos, products, places, people, definitions.",
};
const topics = Object.keys(TOPICS) as SearchTopic[];

const QUESTION: DecisionQuestion = {
  name: "topic",
  type: "choice",
  instructions: "This is a web search query. What is it about?",
  options: topics.map((value) => ({ value, description: TOPICS[value] })),
};

/** What a query is about, or null when the decision model isn't sure or doesn't answer in time. */
export async function searchTopic(
  decisions: Pick<DecisionModels, "ask">,
  query: string,
  signal: AbortSignal,
): Promise<SearchTopic | null> {
  const result = await decisions.ask(query, [QUESTION], {
    purpose: "web search topic",
    priority: "foreground",
    timeoutMs: 2000,
    signal,
  });
  const answer = result?.answers[0];
  if (answer?.type !== "choice") return null;
  // A choice that is missing from the probabilities counts as unsure.
  const chosen = answer.probabilities.find(({ value }) => value === answer.choice);
  if (!chosen || chosen.probability < SURE) return null;
  // Finding it in the list turns the answer into a `SearchTopic` without a cast, and gives null
  // for a value that wasn't offered.
  return topics.find((topic) => topic === answer.choice) ?? null;
}
