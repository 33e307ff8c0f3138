/*
 * Holds a table of imitation search engines, each with the shape of request it takes, the status
 * it limits by and a function that renders pages as its kind of answer. The server in
 * `search-engines.ts` picks an entry by path and method, finds pages by the entry's query field,
 * then sends either the rendered answer or the challenge. The small functions before the table
 * escape text, join the pages' markup and build links, so that every entry is free of state. Pages
 * arrive already filtered, and the entries keep their order.
 */
import type { WebPage } from "./search-engines.ts";

interface ScriptedEngine {
  readonly name: string;
  readonly path: string;
  readonly method: "GET" | "POST";
  /**
   * Name of the field that holds the query, whether it came in the address or in a posted form.
   */
  readonly queryField: string;
  readonly type: string;
  /** The status by which it holds requests back. */
  readonly limit: number;
  /** It shows its challenge to everybody else. */
  readonly asksBrowsers?: true;
  /** The answer that asks for a person. */
  readonly challenge: string;
  /**
   * Gets only the pages that were found, possibly none; the advertisements are written even then.
   */
  answer(pages: readonly WebPage[]): string;
}

/**
 * Derived from the table, so a new entry widens this union, and with it the keys of `moods` and
 * the names a page may list.
 */
export type EngineName = (typeof engines)[number]["name"];

/**
 * The ampersand has to go first: "a<b" becomes "a&lt;b", but in the other order the new ampersand
 * would be escaped again, to "a&amp;lt;b". Single quotes stay as they are, so a value belongs in
 * an attribute with double quotes.
 */
const html = (text: string) =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll('"', "&quot;");
/**
 * The written parts are joined as they are; each `write` has to escape what it takes from a page.
 */
const each = (pages: readonly WebPage[], write: (page: WebPage) => string) =>
  pages.map(write).join("\n");
const document = (title: string, body: string) =>
  `<!DOCTYPE html><html><head><title>${title}</title></head><body>${body}</body></html>`;

/** Links lead through a redirect that counts the click. */
const duckLink = ({ url }: WebPage) =>
  html(`//duckduckgo.com/l/?uddg=${encodeURIComponent(url)}&rut=0a1b2c`);
/**
 * Escaped once here, so the answers insert it without another call to `html`.
 */
const duckAdvert = html("https://duckduckgo.com/y.js?ad_domain=shop.example&ad_provider=bing");
const duckChallenge = document(
  "DuckDuckGo",
  '<form id="challenge-form" action="//duckduckgo.com/anomaly.js?sv=html" method="POST"><div class="anomaly-modal__mask">Select all squares with a duck</div></form>',
);

const bingLink = ({ url }: WebPage) => {
  // This form of base64 has no "+", "/" or "=", which could be misread in a query: "hi" becomes
  // "aGk", not "aGk=". A reader has to drop the "a1" in front before it decodes the rest.
  const target = Buffer.from(url).toString("base64url");
  return html(`https://www.bing.com/ck/a?!&&p=0a1b2c&u=a1${target}&ntb=1`);
};

/**
 * Takes finished XML, so titles and links must be escaped before they get here.
 */
const feed = (items: string) =>
  `<?xml version="1.0" encoding="utf-8"?><rss version="2.0"><channel><title>News</title><link>https://news.example/</link>${items}</channel></rss>`;
/**
 * The default is evaluated at each call, so a page without a date is dated to the moment of the
 * answer.
 */
const dateOf = ({ published = new Date() }: WebPage) => published.toUTCString();

/**
 * These shared parts are spread first in an entry; a key written after them wins, as the limit of
 * 403 does over 429 for `github`. The literal types are kept because `method` has to be "GET" and
 * not just a string.
 */
const GET = { method: "GET", queryField: "q" } as const;
const page = { type: "text/html; charset=utf-8", limit: 429 } as const;
const api = { type: "application/json", limit: 429 } as const;

/**
 * Paths are compared whole, including a slash at the end, and the first match is taken, so each
 * needs a path of its own. `satisfies` checks the entries and types their `pages` without widening
 * the names, which `EngineName` depends on.
 */
export const engines = [
  {
    ...page,
    name: "duckduckgo",
    path: "/ddg/html/",
    method: "POST",
    queryField: "q",
    // It says "accepted" and shows nothing.
    limit: 202,
    asksBrowsers: true,
    challenge: duckChallenge,
    // The advertisement has the same title and link classes as a result; only `result--ad` and its
    // target tell it apart. A page without text gets an empty snippet.
    answer: (pages) =>
      document(
        "DuckDuckGo",
        `<div id="links" class="results"><div class="result results_links result--ad"><h2 class="result__title"><a class="result__a" href="${duckAdvert}">Buy it here</a></h2></div>
        ${each(
          pages,
          (one) => `<div class="result results_links web-result"><div class="links_main">
          <h2 class="result__title"><a rel="nofollow" class="result__a" href="${duckLink(one)}">${html(one.title)}</a></h2>
          <a class="result__snippet" href="${duckLink(one)}">${html(one.text ?? "")}</a></div></div>`,
        )}</div>`,
      ),
  },
  {
    ...page,
    name: "duckduckgo-lite",
    path: "/ddg/lite/",
    method: "POST",
    queryField: "q",
    limit: 202,
    asksBrowsers: true,
    challenge: duckChallenge,
    // A result is three rows in sequence with no element around them, so a reader has to pair
    // title and snippet by their order. The last row shows the plain address, while the link goes
    // through the redirect.
    answer: (pages) =>
      document(
        "DuckDuckGo",
        `<table><tr><td>1.</td><td><a class="result-link" href="${duckAdvert}">Buy it here</a></td></tr><tr><td class="result-snippet">Cheap</td></tr>
        ${each(
          pages,
          (
            one,
          ) => `<tr><td>2.</td><td><a rel="nofollow" class='result-link' href="${duckLink(one)}">${html(one.title)}</a></td></tr>
          <tr><td>&nbsp;</td><td class='result-snippet'>${html(one.text ?? "")}</td></tr>
          <tr><td>&nbsp;</td><td><span class='link-text'>${html(one.url)}</span></td></tr>`,
        )}</table>`,
      ),
  },
  {
    ...GET,
    ...page,
    name: "brave",
    path: "/brave/search",
    challenge: document("Brave Search", "<p>Verify you are human to go on.</p>"),
    // Links are direct here. The first snippet differs from real results by its `data-type`, and
    // results have `l1` as their second class, so comparing the whole class attribute would miss
    // them.
    answer: (pages) =>
      document(
        "Brave Search",
        `<div id="results"><div class="snippet" data-type="news"><a class="l1" href="https://shop.example">Buy</a></div>
        ${each(
          pages,
          (
            one,
          ) => `<div class="snippet svelte-1" data-pos="1" data-type="web"><a class="svelte-1 l1" href="${html(one.url)}">
          <div class="site-name">site</div><div class="title search-snippet-title">${html(one.title)}</div></a>
          <div class="generic-snippet"><div class="content">${html(one.text ?? "")}</div></div></div>`,
        )}</div>`,
      ),
  },
  {
    ...GET,
    ...page,
    name: "bing",
    path: "/bing/search",
    challenge: document("Bing", '<div class="captcha"><p>One last step</p></div>'),
    // Each result links to its target twice, first with the text "site" and then from the heading,
    // so the first link found doesn't give the title.
    answer: (pages) =>
      document(
        "Bing",
        `<ol id="b_results"><li class="b_ad"><h2><a href="https://www.bing.com/aclk?ld=1">Buy it here</a></h2></li>
        ${each(
          pages,
          (
            one,
          ) => `<li class="b_algo"><div class="b_tpcn"><a href="${bingLink(one)}">site</a></div><h2><a href="${bingLink(one)}">${html(one.title)}</a></h2>
          <div class="b_caption"><p class="b_lineclamp2">${html(one.text ?? "")}</p></div></li>`,
        )}</ol>`,
      ),
  },
  {
    ...GET,
    name: "bing-news",
    path: "/bing/news",
    type: "text/xml",
    limit: 429,
    challenge: "",
    answer: (pages) =>
      feed(
        each(pages, (one) => {
          // Encoded for the query first, so that an ampersand in the page's address becomes "%26"
          // and can't begin a new field; the ampersands between the fields are escaped for XML
          // when the link is written.
          const link = `http://www.bing.com/news/apiclick.aspx?ref=FexRss&tid=1&url=${encodeURIComponent(one.url)}&c=2`;
          return `<item><title>${html(one.title)}</title><link>${html(link)}</link><description>${html(one.text ?? "")}</description><pubDate>${dateOf(one)}</pubDate><News:Source>${html(one.source ?? "The Paper")}</News:Source></item>`;
        }),
      ),
  },
  {
    ...GET,
    name: "google-news",
    path: "/google/news",
    type: "application/xml",
    limit: 503,
    challenge: "",
    answer: (pages) =>
      feed(
        each(pages, (one) => {
          const { source = "The Paper" } = one;
          // The page's address is only there in encoded form, as a part of the path.
          const link = `https://news.google.com/rss/articles/${Buffer.from(one.url).toString("base64url")}?oc=5`;
          // The outlet is appended to the title: "Rain" without a source becomes "Rain - The
          // Paper". The link needs no escaping inside CDATA, where entities aren't decoded. An
          // address that isn't absolute makes `new URL` throw, upon which the server drops the
          // connection.
          return `<item><title>${html(`${one.title} - ${source}`)}</title><link>${html(link)}</link><pubDate>${dateOf(one)}</pubDate><description><![CDATA[<a href="${link}">${one.title}</a>]]></description><source url="${html(new URL(one.url).origin)}">${html(source)}</source></item>`;
        }),
      ),
  },
  {
    ...GET,
    ...api,
    name: "stack-exchange",
    path: "/stackexchange/search",
    challenge: JSON.stringify({ items: [], quota_max: 300, quota_remaining: 0 }),
    // Title and excerpt are HTML inside JSON, so "a & b" arrives as "a &amp; b" and has to be
    // decoded. The page's address isn't sent, only an id counted from 100 by the position among
    // the pages found.
    answer: (pages) =>
      JSON.stringify({
        items: pages.map((one, index) => ({
          item_type: "question",
          question_id: 100 + index,
          title: html(one.title),
          excerpt: `<span class="highlight">${html(one.text ?? "")}</span>`,
          answer_count: 2,
          has_accepted_answer: true,
          score: one.points ?? 1,
          tags: ["node.js"],
          creation_date: 1_700_000_000,
        })),
        quota_remaining: 299,
      }),
  },
  {
    ...GET,
    ...api,
    name: "hacker-news",
    path: "/hn/search",
    queryField: "query",
    challenge: "",
    // Unlike the question search above, this sends the title unescaped. Points of 0 are kept,
    // since only missing ones become 10.
    answer: (pages) =>
      JSON.stringify({
        hits: pages.map((one, index) => ({
          objectID: String(100 + index),
          title: one.title,
          url: one.url,
          points: one.points ?? 10,
          num_comments: 1,
          created_at: (one.published ?? new Date()).toISOString(),
        })),
      }),
  },
  {
    ...GET,
    ...api,
    name: "github",
    path: "/github/search",
    limit: 403,
    challenge: "",
    // The name comes from the address, not the title: a path of "/owner/repo" gives "owner/repo".
    // A missing text becomes null rather than an empty string.
    answer: (pages) =>
      JSON.stringify({
        items: pages.map((one) => ({
          full_name: new URL(one.url).pathname.slice(1),
          html_url: one.url,
          description: one.text ?? null,
          stargazers_count: one.points ?? 0,
          language: "TypeScript",
          pushed_at: "2026-01-02T03:04:05Z",
          archived: false,
        })),
      }),
  },
  {
    ...GET,
    ...api,
    name: "wikipedia",
    path: "/wikipedia/w/api.php",
    queryField: "srsearch",
    challenge: "",
    // The title is plain text but the snippet is HTML, so a reader has to treat them differently.
    // No address is sent; a client has to form one from the title.
    answer: (pages) =>
      JSON.stringify({
        query: {
          search: pages.map((one) => ({
            title: one.title,
            snippet: `<span class="searchmatch">${html(one.title)}</span> ${html(one.text ?? "")}`,
          })),
        },
      }),
  },
] as const satisfies readonly ScriptedEngine[];
