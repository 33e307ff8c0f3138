/*
 * Renders whole answers to static HTML and checks the result: active markup is gone, while tables,
 * money and quoted tags read as written.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { ProseMarkdown } from "./prose-markdown.tsx";

/**
 * Static rendering runs no effects and has no context providers here, so OpenPathContext is null
 * and links to paths become plain text.
 */
const html = (text: string, verbatim = false) =>
  renderToStaticMarkup(createElement(ProseMarkdown, { text, streaming: false, verbatim }));

test("an answer runs nothing, loads no frames and sends no forms", () => {
  const answer = html(`<script>alert(1)</script><img src="x" onerror="alert(2)">

[a](javascript:alert(3)) <a href="https://b.example" onclick="alert(4)">b</a>

<iframe src="https://c.example"></iframe><form action="https://d.example"><input name="d"></form>

<style>body { display: none }</style><div style="position: fixed; inset: 0">e</div>`);
  expect(answer).not.toMatch(
    /<script|<iframe|<form|<style|onerror|onclick|javascript:|position: ?fixed/,
  );
  // The link itself survives without its handler; the slash at the end comes from normalising the
  // address.
  expect(answer).toContain('href="https://b.example/"');
});

test("tables, money, quoted markup and links read as they were meant", () => {
  const answer = html("| a |\n| - |\n| $5 or $6 |\n\nThe ‹env> tag, [e](/etc/passwd), [f](#g)");
  expect(answer).toMatch(/<td[^>]*>\$5 or \$6<\/td>/);
  expect(answer).toContain("&lt;env&gt;");
  expect(answer).not.toContain("href=");
  expect(html("The ‹env> tag", true)).toContain("‹env");
});
