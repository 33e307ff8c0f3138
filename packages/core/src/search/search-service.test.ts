import type { EngineName } from "@velmora/testkit/search-engines/engines";
import type { Mood } from "@velmora/testkit/search-engines/search-engines";
import { expect, test, vi } from "vitest";
import type { SearchConfig } from "./engines/own-engine.ts";
import { pagesAbout, trialSearch } from "./trial-search.ts";

const MINUTE = 60_000;

const LIMITED = { duckduckgo: "limits", brave: "limits", bing: "limits" } as const;

test.each<{
  name: string;
  found: number;
  moods?: Partial<Record<EngineName, Mood>>;
  asked: EngineName[];
  answer: object;
}>([
  {
    name: "the first engine answers well",
    found: 4,
    asked: ["duckduckgo"],
    answer: { engine: "DuckDuckGo" },
  },
  {
    name: "each finds little",
    found: 2,
    asked: ["duckduckgo", "brave", "duckduckgo-lite", "bing"],
    answer: { engine: "DuckDuckGo and Brave and Bing" },
  },
  {
    name: "some refuse or fail",
    found: 4,
    moods: { duckduckgo: "challenges", brave: "fails" },
    asked: ["duckduckgo", "brave", "bing"],
    answer: { engine: "Bing" },
  },
  {
    name: "all refuse",
    found: 1,
    moods: LIMITED,
    asked: ["duckduckgo", "brave", "bing", "wikipedia"],
    answer: { engine: "Wikipedia", note: expect.stringContaining("from Wikipedia only") },
  },
  {
    name: "nobody finds anything",
    found: 0,
    moods: { duckduckgo: "limits" },
    asked: ["duckduckgo", "brave", "bing", "brave", "bing"],
    answer: { engine: "Brave and Bing", results: [], empty: true },
  },
])("general pages, when $name", async ({ found, moods, asked, answer }) => {
  const { engines, search } = await trialSearch(pagesAbout("bread", found));
  Object.assign(engines.moods, moods);
  const { results, ...about } = await search("bread");
  expect({ results, ...about }).toMatchObject(answer);
  expect(results).toHaveLength(found);
  expect(engines.names).toEqual(asked);
});

test("when every engine refuses, people learn when to try again", async () => {
  const { engines, clock, search } = await trialSearch([]);
  Object.assign(engines.moods, LIMITED);
  const blockedUntil = clock.now() + 2 * MINUTE;
  const failure = await search("bread").catch((error) => error);
  expect(failure).toMatchObject({ kind: "limited", retryAt: blockedUntil });
  await expect(search("rolls")).rejects.toThrow("are limiting requests from this computer");
  expect(engines.names).toEqual(["duckduckgo", "brave", "bing", "wikipedia", "wikipedia"]);
});

test("without a network people learn that it is theirs", async () => {
  const cause = Object.assign(new Error("getaddrinfo"), { code: "ENOTFOUND" });
  const away = () => Promise.reject(new TypeError("fetch failed", { cause }));
  const { search } = await trialSearch([], { fetch: away, exactFetch: away });
  await expect(search("bread")).rejects.toMatchObject({ kind: "offline" });
});

test("an engine that never answers only costs its time, and a stop ends the search", async () => {
  const { engines, clock, search } = await trialSearch(pagesAbout("bread", 4));
  engines.moods.duckduckgo = "hangs";
  clock.impatientAtMs = 9_000;
  expect(await search("bread")).toMatchObject({ engine: "Brave" });

  clock.impatientAtMs = 0;
  Object.assign(engines.moods, { brave: "hangs", bing: "hangs" });
  const stop = new AbortController();
  const stopped = search("more bread", stop.signal);
  await vi.waitUntil(() => engines.asked.length === 3);
  stop.abort(new Error("Stopped."));
  await expect(stopped).rejects.toThrow("Stopped.");
});

test("news come from feeds, and from the web where those have little", async () => {
  const today = new Date(1_800_000_000_000);
  const old = new Date(today.getTime() - 30 * 24 * 60 * MINUTE);
  const { engines, search } = await trialSearch([
    ...pagesAbout("storm", 5, { published: old }),
    { title: "Storm reaches the coast tonight", url: "https://coast.example/", published: today },
  ]);
  const { results, engine } = await search("latest storm news");
  expect(engine).toBe("Bing News and Google News");
  expect(new Set(engines.names)).toEqual(new Set(["bing-news", "google-news"]));
  expect(results[0]).toEqual({
    title: "Storm reaches the coast tonight",
    url: "https://coast.example/",
    snippet: "",
    source: "The Paper",
    published: today.toISOString(),
  });

  const recent = await search({ query: "storm", topic: "news", freshness: "week" });
  expect(engines.names).toContain("duckduckgo");
  expect(recent.engine).toBe("Bing News, Google News and DuckDuckGo");

  engines.moods["bing-news"] = "fails";
  const redirects = await search("storm news today");
  expect(redirects.results).toHaveLength(3);
  expect(redirects.results[0]).toMatchObject({ redirect: true, site: "https://coast.example" });
});

test("programming questions ask developers' sites too, unless other domains are wanted", async () => {
  const specialists = ["stack-exchange", "hacker-news", "github"] as const;
  const { engines, search } = await trialSearch([
    ...pagesAbout("docker", 6, { engines: specialists }),
    { title: "Docker networks", url: "https://docs.example/docker", engines: ["duckduckgo"] },
  ]);
  // They have found enough, so nobody waits for the others.
  Object.assign(engines.moods, { duckduckgo: "hangs", brave: "hangs" });
  const { results, engine } = await search("docker error");
  expect(engine).toBe("Stack Overflow, Hacker News and GitHub");
  expect(results.some(({ source }) => source === "Stack Overflow")).toBe(true);

  Object.assign(engines.moods, { duckduckgo: 0, brave: 0 });
  const docs = await search({ query: "docker error", allowed: ["https://www.docs.example/en"] });
  expect(docs.results.map(({ url }) => url)).toEqual(["https://docs.example/docker"]);
});

test("an answer is kept for ten minutes, a fresh one for two", async () => {
  const { engines, clock, search } = await trialSearch(pagesAbout("bread", 4));
  const fresh = { query: "bread", freshness: "week" } as const;
  expect(await search("bread")).toMatchObject({ cached: false });
  expect(await search(fresh)).toMatchObject({ cached: false });
  clock.pass(MINUTE);
  expect(await search(" Bread")).toMatchObject({ cached: true });
  expect(await search(fresh)).toMatchObject({ cached: true });
  clock.pass(MINUTE);
  expect(await search(fresh)).toMatchObject({ cached: false });
  expect(await search("bread")).toMatchObject({ cached: true });
  clock.pass(8 * MINUTE);
  expect(await search("bread")).toMatchObject({ cached: false });
  expect(engines.asked).toHaveLength(4);
});

test("the first pages that can be read add what they say", async () => {
  const video = { title: "Bread video", url: "https://www.youtube.com/watch?v=1" };
  const excerpt = vi.fn(async (url: string) => (url.includes("-1") ? undefined : `From ${url}`));
  const { search } = await trialSearch([video, ...pagesAbout("bread", 5)], { excerpt });
  const { results } = await search("bread");
  expect(results.map(({ extract }) => extract)).toEqual([
    undefined,
    "From https://site-0.example/bread",
    undefined,
    "From https://site-2.example/bread",
    undefined,
    undefined,
  ]);
});

test("a service of one's own is asked alone, once it is set up", async () => {
  let config: SearchConfig = { provider: "brave" };
  const asked: [url: string, token: string | null][] = [];
  const { engines, search, service } = await trialSearch(pagesAbout("bread", 4), {
    config: async () => config,
    fetch: async (url, init) => {
      asked.push([String(url), new Headers(init?.headers).get("x-subscription-token")]);
      return new Response("", { status: 401 });
    },
    webFetch: fetch,
  });
  expect(await search("bread")).toMatchObject({ engine: "DuckDuckGo" });
  expect(await service.status()).toMatchObject({ mode: "auto" });

  config = { provider: "brave", apiKey: "key-1" };
  await expect(search("bread")).rejects.toThrow("Brave Search rejected the API key.");
  expect(asked).toEqual([
    ["https://api.search.brave.com/res/v1/web/search?q=bread&count=20", "key-1"],
  ]);
  expect(engines.asked).toHaveLength(1);
});

test("a SearXNG that holds bots back is told how to let this one in", async () => {
  const { search } = await trialSearch([], {
    config: async () => ({ provider: "searxng", url: "http://searx.example" }),
    fetch: async (_url, init) => {
      const accepts = new Headers(init?.headers).get("accept") ?? "";
      return accepts.includes("text/html")
        ? Response.json({ results: [{ url: "https://a.example/", title: "Bread" }] })
        : new Response("", { status: 429 });
    },
  });
  expect((await search("bread")).results).toHaveLength(1);
  const { search: refused } = await trialSearch([], {
    config: async () => ({ provider: "searxng", url: "http://searx.example" }),
    fetch: async () => new Response("", { status: 429 }),
  });
  await expect(refused("bread")).rejects.toThrow("Set `server.limiter` to false");
});

test("neither a query nor a domain takes a secret along", async () => {
  const secretValues = async () => ["correct-horse"];
  const { engines, search } = await trialSearch(pagesAbout("bread", 4), { secretValues });
  const refused = "looks like a credential";
  await expect(search("is correct-horse safe")).rejects.toThrow(refused);
  await expect(search({ query: "bread", allowed: ["correct-horse.example"] })).rejects.toThrow(
    refused,
  );
  expect(engines.asked).toEqual([]);
});
