import { BLOCKS, findElements, type HtmlElement, type HtmlNode, textOf } from "./parse-html.ts";

export interface Article {
  /** May be empty. */
  readonly title: string;
  readonly content: HtmlElement;
  /** What lies in the article without belonging to it, such as menus and comments. */
  readonly isAside: (element: HtmlElement) => boolean;
}

/** The least text that makes an article. */
const MIN_ARTICLE_CHARS = 200;
/** Shorter lines are mostly labels and buttons. */
const MIN_LINE_CHARS = 25;
/** How much of the text an inner element must hold to be the article itself. */
const MAIN_SHARE = 0.8;

const ASIDE_TAGS = new Set(
  "aside dialog footer nav noscript script search select style svg template textarea".split(" "),
);
const ASIDE_ROLES = new Set(
  "alert banner complementary contentinfo dialog menu navigation search toolbar".split(" "),
);
const ASIDE_NAMES =
  /(?:^|[\s_-])(?:ads?|advert\w*|banner|breadcrumbs?|comments?|cookies?|disqus|footer|masthead|menu|modal|nav|navbar|navigation|newsletter|pagination|popup|promo|related|share|sharing|sidebar|skip|social|sponsor\w*|subscribe|toc|toolbar|widget)(?=$|[\s_-])/i;
const CONTENT_NAMES = /article|body|content|main|post|story|text|has-|with-/i;

/**
 * Finds the page's main text: from the body on inwards, as long as one element holds nearly all of
 * the text that isn't links, menus or labels.
 */
export function findArticle(page: HtmlElement, body: HtmlElement): Article | undefined {
  const prose = new Map<HtmlElement, number>();
  measure(body, prose);
  let content = body;
  if ((prose.get(body) ?? 0) < MIN_ARTICLE_CHARS) return undefined;
  for (;;) {
    const enough = (prose.get(content) ?? 0) * MAIN_SHARE;
    const inner = content.children.find(
      (child) => typeof child !== "string" && (prose.get(child) ?? 0) >= enough,
    );
    if (!inner || typeof inner === "string" || !holdsParagraphs(inner)) break;
    content = inner;
  }
  return { title: titleOf(page, body), content, isAside };
}

const holdsParagraphs = ({ children }: HtmlElement) =>
  children.some((child) => typeof child !== "string" && BLOCKS.has(child.tag));

/** Notes for each element how much text it holds in lines that read like prose. */
function measure(element: HtmlElement, prose: Map<HtmlElement, number>): number {
  if (isAside(element)) return 0;
  let total = 0;
  let line = { chars: 0, linked: 0 };
  const endLine = () => {
    const { chars, linked } = line;
    if (chars >= MIN_LINE_CHARS && linked < chars / 2) total += chars - linked;
    line = { chars: 0, linked: 0 };
  };
  for (const child of element.children) {
    if (typeof child !== "string" && (BLOCKS.has(child.tag) || holdsParagraphs(child))) {
      endLine();
      total += measure(child, prose);
    } else {
      const chars = lengthOf(child);
      line.chars += chars;
      line.linked += linkedChars(child, chars);
    }
  }
  endLine();
  prose.set(element, total);
  return total;
}

const lengthOf = (node: HtmlNode) => textOf(node).replace(/\s+/g, " ").length;

function linkedChars(node: HtmlNode, chars: number): number {
  if (typeof node === "string") return 0;
  if (node.tag === "a") return chars;
  const links = findElements(node, ({ tag }) => tag === "a");
  return [...links].reduce((sum, link) => sum + lengthOf(link), 0);
}

function isAside({ tag, attributes }: HtmlElement): boolean {
  if (ASIDE_TAGS.has(tag) || ASIDE_ROLES.has(attributes.get("role") ?? "")) return true;
  const isHidden =
    attributes.has("hidden") ||
    attributes.get("aria-hidden") === "true" ||
    /display:\s*none/i.test(attributes.get("style") ?? "");
  if (isHidden) return true;
  if (["html", "body", "main", "article"].includes(tag)) return false;
  const names = `${attributes.get("class") ?? ""} ${attributes.get("id") ?? ""}`;
  return ASIDE_NAMES.test(names) && !CONTENT_NAMES.test(names);
}

function titleOf(page: HtmlElement, body: HtmlElement): string {
  const [title] = findElements(page, ({ tag }) => tag === "title");
  const whole = title ? clean(textOf(title)) : "";
  const headings = [...findElements(body, ({ tag }) => tag === "h1")]
    .map((heading) => clean(textOf(heading)))
    .filter((heading) => heading !== "");
  // Titles also name the site, and mostly behind the article: "Bread - The Baker's Blog".
  return (
    headings.find((heading) => whole.startsWith(heading)) ??
    headings.find((heading) => whole.includes(heading)) ??
    whole.replace(/^(.{10,}) [|–—·-] .*$/, "$1")
  );
}

const clean = (text: string) => text.replace(/\s+/g, " ").trim();
