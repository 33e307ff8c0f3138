import { expect, test } from "vitest";
import type { SearchResult } from "../agent/tool-services.ts";
import { diversify, fuse } from "./merge-results.ts";

const result = (url: string, about: Partial<SearchResult> = {}): SearchResult => ({
  title: url,
  url: `https://${url}`,
  snippet: "",
  ...about,
});

test("what several engines found comes first, once, with the best of what each tells", () => {
  const title = "Company announces new phone lineup";
  const merged = fuse([
    [result("a.example"), result("b.example/x/", { snippet: "Short" })],
    [result("www.b.example/x#top", { snippet: "Much longer" }), result("b.example/x?page=2")],
    [
      result("news.example/1", { title: `${title} - Outlet A`, redirect: true, source: "A" }),
      result("outlet.example", { title: `${title} | Outlet B` }),
    ],
  ]);
  expect(merged).toEqual([
    result("b.example/x/", { snippet: "Much longer" }),
    result("outlet.example", { title: `${title} | Outlet B`, source: "A" }),
    result("a.example"),
    result("b.example/x?page=2"),
  ]);
});

test("one site doesn't fill an answer", () => {
  const pages = Array.from({ length: 9 }, (_, index) => result(`a.example/${index}`));
  const shown = diversify([...pages, result("b.example"), result("c.example")], 4);
  expect(shown.map(({ url }) => new URL(url).host).join()).toBe(
    "a.example,a.example,a.example,b.example",
  );
});
