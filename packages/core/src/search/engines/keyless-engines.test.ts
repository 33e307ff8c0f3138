import { expect, test } from "vitest";
import type { EngineAttempt, SearchRequest } from "../search-engine.ts";
import { keylessEngines } from "./keyless-engines.ts";

const { web, news, dev, encyclopedia } = keylessEngines();

/** What the engine makes of such an answer, and where it asked for it. */
async function attempt(id: string, body: string, status = 200, asked: Partial<SearchRequest> = {}) {
  const engine = [...web, ...news, ...dev, encyclopedia].find((each) => each.id === id);
  let url = "";
  const call = {
    fetch: async (to: string | URL | Request) => {
      url = decodeURIComponent(String(to).replaceAll("+", " "));
      return new Response(body, { status });
    },
    signal: new AbortController().signal,
    now: Date.parse("2026-05-01T00:00:00Z"),
  };
  const request = { query: "bread", allowed: [], blocked: [], ...asked };
  return { attempt: await engine?.search(request, call), url };
}

const link = (href: string) =>
  `<div class="result"><a class="result__a" href="${href}">A</a></div>`;
const item = (title: string) =>
  `<rss><ITEM><title>${title}</title><link>https://news.google.com/1</link><source url="https://p.example">The Paper</source></item>`;
const story = { objectID: "7", title: "Bread", num_comments: 1 };
const TRAFFIC = "<title>Sorry</title><body>We saw unusual traffic.";

test.each<[what: string, engine: string, body: string, status: number, attempt: EngineAttempt]>([
  [
    "a redirect without its tracking",
    "duckduckgo",
    link(
      "//duckduckgo.com/l/?uddg=https%3A%2F%2Fa.example%2F%3Futm_source%3Dx%26gclid%3D1%26b%3D2",
    ),
    200,
    { outcome: "ok", results: [{ title: "A", url: "https://a.example/?b=2", snippet: "" }] },
  ],
  ["its own pages", "duckduckgo", link("https://help.duckduckgo.com/"), 200, { outcome: "empty" }],
  ["a script for a link", "duckduckgo", link("javascript:alert(1)"), 200, { outcome: "empty" }],
  [
    "nothing, with a status that holds back",
    "duckduckgo",
    "",
    202,
    { outcome: "blocked", reason: "DuckDuckGo answered HTTP 202" },
  ],
  [
    "a click without a target",
    "bing",
    '<li class="b_algo"><h2><a href="/ck/a?u=b2">A</a></h2></li>',
    200,
    { outcome: "empty" },
  ],
  [
    "a question for a person",
    "brave",
    TRAFFIC,
    200,
    { outcome: "blocked", reason: "Brave asked for a challenge" },
  ],
  [
    "the same words beside a result",
    "brave",
    `${TRAFFIC}<div class="snippet" data-type="web"><a href="https://a.example/">A</a></div>`,
    200,
    { outcome: "ok", results: [{ title: "A", url: "https://a.example/", snippet: "" }] },
  ],
  [
    "a story with few points, and one without a page",
    "hacker-news",
    JSON.stringify({
      hits: [
        { ...story, points: 4 },
        { ...story, points: 5 },
      ],
    }),
    200,
    {
      outcome: "ok",
      results: [
        {
          title: "Bread",
          url: "https://news.ycombinator.com/item?id=7",
          snippet:
            "5 points and 1 comment on Hacker News. Discussion: https://news.ycombinator.com/item?id=7",
          source: "Hacker News",
        },
      ],
    },
  ],
  [
    "the end of a day's allowance",
    "stack-exchange",
    '{"items":[{"title":"Bread","question_id":1}],"quota_remaining":0}',
    200,
    {
      outcome: "blocked",
      reason: "Stack Exchange's daily allowance for this address is used up",
    },
  ],
  [
    "results with a wish for a pause",
    "stack-exchange",
    '{"items":[{"title":"Bread","question_id":1}],"backoff":10}',
    200,
    { outcome: "ok", results: [expect.objectContaining({ title: "Bread" })], pauseMs: 10_000 },
  ],
  ["something else than JSON", "wikipedia", "<html>", 200, { outcome: "empty" }],
  ["a failure", "github", "", 500, { outcome: "error", reason: "GitHub answered HTTP 500" }],
  [
    "a refusal",
    "github",
    "",
    403,
    { outcome: "blocked", reason: "GitHub answered HTTP 403 (its rate limit)" },
  ],
])("%s, from %s", async (_what, engine, body, status, expected) => {
  expect((await attempt(engine, body, status)).attempt).toEqual(expected);
});

test.each([
  ["Phone is out - The Paper", "Phone is out"],
  ["<![CDATA[Phone &amp; co. - Other]]>", "Phone &amp; co. - Other"],
  ["Phone &amp; co. - Other", "Phone & co. - Other"],
])("the headline %s", async (title, headline) => {
  const { attempt: made } = await attempt("google-news", item(title));
  expect(made).toMatchObject({ results: [{ title: headline, source: "The Paper" }] });
});

const domains = { allowed: ["a.example", "b.example"], blocked: ["c.example"] };
test.each<[string, Partial<SearchRequest>, string]>([
  ["brave", domains, "q=bread (site:a.example OR site:b.example) -site:c.example&source=web"],
  [
    "brave",
    { ...domains, query: "bread ".repeat(60).trim() },
    `q=${"bread ".repeat(46)}(site:a.example OR site:b.example) -site:c.example&`,
  ],
  ["bing", { freshness: "week" }, '&filters=ex1:"ez2"'],
  ["bing-news", { query: "What is the bread?", freshness: "day" }, "?q=bread&format=rss"],
  ["google-news", { freshness: "month" }, "?q=bread when:30d&"],
  ["hacker-news", { freshness: "day" }, "&numericFilters=created_at_i>1777507200"],
  ["github", { query: "how to fix docker compose v1.2 network" }, "?q=docker compose&"],
])("%s is asked for %j", async (engine, request, part) => {
  expect((await attempt(engine, "", 200, request)).url).toContain(part);
});
