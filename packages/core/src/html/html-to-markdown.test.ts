/*
 * Compares whole pages with the Markdown expected of them. Most tests call the conversion
 * directly, and only the last goes through the worker, to show that page and result get across.
 */
import { expect, test } from "vitest";
import { htmlToMarkdown } from "./html-to-markdown.ts";
import { pageMarkdown } from "./page-markdown.ts";

/**
 * One copy has 95 characters, so three reach the 200 that make an article and two don't.
 */
const PROSE =
  "Good bread takes flour, water, salt and, more than anything else, the patience to let it rise. ";

const markdown = (html: string) => pageMarkdown(html, "https://example.com/blog/bread");

test("a page becomes its main article, with absolute links", () => {
  // The sidebar holds more prose than the article but counts for nothing because of its class.
  // Several paragraphs, items and cells are left open on purpose.
  const html = `<!doctype html><title>Bread &amp; salt | The Baker</title>
    <nav><a href="/">Home</a></nav><div class="sidebar">${PROSE.repeat(9)}</div>
    <div id="page"><main><h2><a href="#dough">Dough</a><a href="#dough">#</a></h2><p>${PROSE.repeat(3)}<a href="../salt?a=1&copy=2">More</a>
    <p>It&#39;s <b> easy </b>&mdash; <code>a_b</code>
    <ul><li>Flour<li>Water<ol start=3><li>Warm</ol></ul>
    <pre class="language-sh"><code>if a &lt; b\n  echo</code></pre>
    <table><tr><th>For<th>Take<tr><td>One<td>a|b</table>
    <img src="data:image/png;base64,AA"><img src=loaf.png alt="A loaf"></main>
    <div class="comments">${PROSE}</div></div><footer>${PROSE}</footer>`;
  expect(markdown(html)).toBe(
    `# Bread & salt

## Dough

${PROSE.repeat(3)}[More](https://example.com/salt?a=1&copy=2)

It's **easy** — \`a_b\`

- Flour
- Water
  3. Warm

\`\`\`sh
if a < b
  echo
\`\`\`

| For | Take |
| --- | --- |
| One | a\\|b |

![A loaf](https://example.com/blog/loaf.png)`,
  );
});

test("a page without an article is shown whole, and a title only once", () => {
  // Too little prose for an article, so the menu is kept and the title left out.
  expect(markdown('<title>Menu</title><nav><a href="/a">A</a></nav><p>Short')).toBe(
    "[A](https://example.com/a)\n\nShort",
  );
  expect(markdown(`<title>Bread</title><h1>Bread</h1><p>${PROSE.repeat(3)}`)).toBe(
    `# Bread\n\n${PROSE.repeat(3).trim()}`,
  );
});

// In the second case "<p" is read as an attribute of the div, so the later end of a paragraph
// finds nothing to close and the bold text runs on.
test.each([
  ["nothing", "", ""],
  ["tags that never end", "<div <p>a<b>b</p>c</i>", "a**bc**"],
  ["signs that are no tags", "1 < 2 <3 &unknown; &#x110000;", "1 < 2 <3 &unknown; \ufffd"],
  ["a great depth", `${"<div>".repeat(50_000)}deep`, "deep"],
])("broken HTML is read as far as it goes: %s", (_, html, expected) => {
  expect(markdown(html)).toBe(expected);
});

test("a conversion runs beside everybody else's work", async () => {
  expect(await htmlToMarkdown("<p>Hi <i>there</i>", "https://example.com")).toBe("Hi _there_");
});
