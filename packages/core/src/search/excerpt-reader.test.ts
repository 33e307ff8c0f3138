import { expect, test } from "vitest";
import { createExcerptReader } from "./excerpt-reader.ts";

const filler = (word: string) =>
  `<p>${word} ${"and more of the same about nothing much ".repeat(3)}</p>`;
const article = ["First", "Second", "Third", "Bread needs flour", "Last"].map(filler).join("");

const PAGES: Record<string, () => Response> = {
  "/article": () =>
    html(`<h1>Title</h1>${article}<p>Accept all cookies to read this page, please.</p>`),
  "/moved": () => redirect("/article"),
  "/away": () => redirect("http://other.example/article"),
  "/round": () => redirect("/round"),
  "/inside": () => redirect("http://192.168.1.1/article"),
  "/feed": () => new Response(article, { headers: { "content-type": "application/json" } }),
  "/gone": () => new Response(article, { status: 404, headers: { "content-type": "text/html" } }),
  "/huge": () => html(article + "x".repeat(1_500_000)),
};
const html = (body: string) =>
  new Response(body, { headers: { "content-type": "text/html; charset=utf-8" } });
const redirect = (location: string) => new Response(null, { status: 302, headers: { location } });

test("a result's page gives the passage that answers the query, or nothing", async () => {
  const asked: string[] = [];
  const read = createExcerptReader({
    fetch: async (url, init) => {
      asked.push(`${url} ${init?.pin?.addresses[0]?.address}`);
      return PAGES[new URL(String(url)).pathname]?.() ?? expect.unreachable();
    },
    allowPrivateNetworks: () => false,
    pageMs: 60_000,
    lookup: async (host) => [host === "private.example" ? "10.0.0.1" : "93.184.215.14"],
  });
  const passage = (url: string, query = "bread flour") =>
    read(url, query, new AbortController().signal);

  expect(await passage("http://a.example/article")).toMatch(/^Bread needs flour and/);
  expect(await passage("http://a.example/moved", "wine")).toMatch(/^First and .* … Second and/);
  expect(asked.at(-1)).toBe("http://a.example/article 93.184.215.14");
  for (const path of ["away", "round", "inside", "feed", "gone", "huge"]) {
    expect(await passage(`http://a.example/${path}`), path).toBeUndefined();
  }
  expect(asked.every((each) => each.startsWith("http://a.example/"))).toBe(true);

  asked.length = 0;
  for (const url of [
    "http://private.example/article",
    "http://127.0.0.1/article",
    "http://me:secret@a.example/article",
    "https://www.youtube.com/watch?v=1",
    "https://a.example/Paper.PDF",
    "ftp://a.example/article",
  ]) {
    expect(await passage(url), url).toBeUndefined();
  }
  expect(asked).toEqual([]);
});
