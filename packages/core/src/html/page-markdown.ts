import { findArticle } from "./find-article.ts";
import { findElements, parseHtml } from "./parse-html.ts";
import { toMarkdown } from "./to-markdown.ts";

/** A page's main article under its title, or else the whole page. */
export function pageMarkdown(html: string, pageUrl: string): string {
  const page = parseHtml(html);
  // Pages may leave out the tags around their head and body.
  const [body = page] = findElements(page, ({ tag }) => tag === "body");
  const article = findArticle(page, body);
  if (!article) return toMarkdown(body, { pageUrl, isHidden: () => false });

  const { title, content, isAside } = article;
  const text = toMarkdown(content, { pageUrl, isHidden: isAside });
  return title === "" || text.startsWith(`# ${title}`) ? text : `# ${title}\n\n${text}`;
}
