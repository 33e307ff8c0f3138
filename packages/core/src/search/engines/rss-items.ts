import { decodeEntities } from "../../html/html-entities.ts";

export interface RssItem {
  readonly title: string;
  readonly link: string;
  readonly description: string;
  readonly pubDate: string;
  /** The outlet's name and address. */
  readonly source: string;
  readonly sourceUrl: string;
}

/** The entries of a news feed, however broken the rest of it is. */
export function rssItems(feed: string): RssItem[] {
  return feed
    .split(/<item>/i)
    .slice(1)
    .flatMap((piece) => {
      const [item, rest] = piece.split(/<\/item\s*>/i, 2);
      return item === undefined || rest === undefined ? [] : readItem(item);
    });
}

function readItem(item: string): RssItem {
  const [source] = /<source(?=[\s>])[^<>]*>/i.exec(item) ?? [""];
  const [, inDouble, inSingle = ""] = /\surl\s*=\s*(?:"([^"]*)"|'([^']*)')/i.exec(source) ?? [];
  return {
    title: field(item, "title"),
    link: field(item, "link"),
    description: field(item, "description"),
    pubDate: field(item, "pubDate"),
    source: field(item, "News:Source") || field(item, "source"),
    sourceUrl: decodeEntities(inDouble ?? inSingle),
  };
}

/** The text of the first element of that name. */
function field(item: string, tag: string): string {
  const opening = new RegExp(`<${tag}(?=[\\s>])[^<>]*>`, "i").exec(item);
  if (!opening) return "";
  const [content = "", rest] = item
    .slice(opening.index + opening[0].length)
    .split(new RegExp(`</${tag}\\s*>`, "i"), 2);
  if (rest === undefined) return "";
  const text = content.trim();
  const isRaw = text.startsWith("<![CDATA[") && text.indexOf("]]>") === text.length - 3;
  return isRaw ? text.slice(9, -3) : decodeEntities(text);
}
