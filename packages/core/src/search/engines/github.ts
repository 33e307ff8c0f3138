import type { SearchResult } from "../../agent/tool-services.ts";
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";
import { clean } from "../clean-text.ts";
import { aboutQuery, keywords } from "../query-words.ts";
import { isWebUrl } from "../result-url.ts";
import { API_HEADERS, addressOf, keylessEngine } from "./keyless-engine.ts";

/** Words about a project that its name and description don't have. */
const ABOUT: ReadonlySet<string> = new Set(
  (
    "release releases notes changelog doc docs documentation guide tutorial how install " +
    "installation setup error errors issue issues fix fixing version versions example examples vs " +
    "versus best latest new migration upgrade panic exception cannot failed not working"
  ).split(" "),
);
const VERSION = /^v?\d+(?:\.\d+)*$/i;

const HEADERS = {
  ...API_HEADERS,
  Accept: "application/vnd.github+json",
  "X-GitHub-Api-Version": "2022-11-28",
};

/** Finds projects, not code. */
export const gitHub = (endpoint: string) =>
  keylessEngine({
    id: "github",
    name: "GitHub",
    family: "github",
    gapMs: 3_500,
    kind: "api",
    limits: [403, 429],
    limitNote: " (its rate limit)",
    ask: ({ query }) => {
      const order = { sort: "stars", order: "desc", per_page: "6" };
      const url = addressOf(endpoint, { q: projectWords(query), ...order });
      return { url, init: { headers: HEADERS } };
    },
    read: (body, { query }) => {
      const projects = arr(rec(parseJson(body)).items).flatMap((item) => readItem(rec(item)) ?? []);
      return { results: projects.filter((project) => aboutQuery(query, project, 0.3)) };
    },
  });

/** More words than two find nothing, as each of them has to occur. */
function projectWords(query: string): string {
  const all = keywords(query);
  const naming = all.filter((word) => !ABOUT.has(word.toLowerCase()) && !VERSION.test(word));
  return (naming.length > 0 ? naming : all).slice(0, 2).join(" ");
}

function readItem(item: Readonly<Record<string, unknown>>): SearchResult | undefined {
  const title = str(item.full_name);
  const url = str(item.html_url) ?? "";
  if (!title || !isWebUrl(url)) return undefined;
  const language = str(item.language);
  const pushed = str(item.pushed_at)?.slice(0, 10);
  const facts = [
    `${(num(item.stargazers_count) ?? 0).toLocaleString("en-US")} stars`,
    ...(language ? [language] : []),
    ...(pushed ? [`last push ${pushed}`] : []),
    ...(item.archived ? ["archived"] : []),
  ];
  const snippet = `${clean(str(item.description), 300)} (${facts.join(", ")})`.trim();
  return { title, url, snippet, source: "GitHub" };
}
