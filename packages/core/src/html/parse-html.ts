/*
 * Turns HTML into a tree of elements and texts. The page is read from left to right: text up to
 * the next "<" is decoded and added, then the markup there is classified, which also tells where
 * to go on. The tree keeps a stack of open elements, and start and end tags decide which of them
 * are closed. What makes no sense as markup is kept as text or passed over, so broken pages still
 * give a tree.
 */
import { decodeEntities } from "./html-entities.ts";

export interface HtmlElement {
  readonly tag: string;
  readonly attributes: ReadonlyMap<string, string>;
  readonly children: HtmlNode[];
}
export type HtmlNode = HtmlElement | string;

const names = (list: string): ReadonlySet<string> => new Set(list.split(" "));

/** What stands on lines of its own. */
export const BLOCKS = names(
  "address article aside blockquote body caption center dd details dialog div dl dt fieldset " +
    "figcaption figure footer form h1 h2 h3 h4 h5 h6 header hr html legend li main menu nav ol p pre " +
    "search section summary table tbody td tfoot th thead tr ul",
);
const VOID = names("area base br col embed hr img input link meta param source track wbr");
/** Elements whose content is text, whatever it looks like. */
const TEXT_ONLY = names("iframe noembed noframes script style textarea title xmp");

const TABLE = names("table");
const CELL_OR_TABLE = names("td th table");
const PARAGRAPH = names("p");

/** The elements that an opening one ends, unless they are outside of one of the others. */
const ENDS = new Map<string, readonly [ended: ReadonlySet<string>, outside: ReadonlySet<string>]>([
  ["li", [names("li"), names("ul ol menu")]],
  ["dt", [names("dt dd"), names("dl")]],
  ["dd", [names("dt dd"), names("dl")]],
  ["option", [names("option"), names("select")]],
  ["tr", [names("tr caption"), TABLE]],
  ["td", [names("td th"), names("tr table")]],
  ["th", [names("td th"), names("tr table")]],
  ["tbody", [names("thead tbody tfoot caption"), TABLE]],
  ["tfoot", [names("thead tbody tfoot caption"), TABLE]],
  ["a", [names("a"), CELL_OR_TABLE]],
]);

/** Deeper ones become siblings, so that the tree can be walked by recursion. */
const MAX_DEPTH = 100;

/** Reads HTML, forgiving as browsers are, in a time that grows with its length alone. */
export function parseHtml(html: string): HtmlElement {
  const tree = new Tree();
  let at = 0;
  while (at < html.length) {
    const next = html.indexOf("<", at);
    const textEnd = next === -1 ? html.length : next;
    if (textEnd > at) tree.add(decodeEntities(html.slice(at, textEnd)));
    if (next === -1) break;

    const markup = readMarkup(html, next);
    at = markup.end;
    // Only the sign itself is used up, so "<3" gives "<" and then "3" as text.
    if (markup.kind === "text") tree.add("<");
    else if (markup.kind === "end") tree.close(markup.tag);
    else if (markup.kind === "start") {
      const { children } = tree.open(markup.tag, markup.attributes);
      if (!TEXT_ONLY.has(markup.tag)) continue;
      // Only the element's own end tag counts here, so a "<b>" inside a script stays text. Without
      // an end tag, the content runs to the end of the page.
      const closing = new RegExp(`</${markup.tag}(?=[\\s/>])`, "gi");
      closing.lastIndex = at;
      const end = closing.exec(html)?.index ?? html.length;
      // Added to the element directly: at the depth limit it isn't open, and tree.add would put
      // the text into its parent.
      children.push(decodeEntities(html.slice(at, end)));
      // The end tag is left for the next round, which closes the element.
      at = end;
    }
  }
  return tree.root;
}

class Tree {
  readonly root: HtmlElement = { tag: "#document", attributes: new Map(), children: [] };
  /**
   * The innermost element is last. The root stays at the bottom, because closing stops above it.
   */
  readonly #open = [this.root];

  add(node: HtmlNode): void {
    this.#open.at(-1)?.children.push(node);
  }

  open(tag: string, attributes: ReadonlyMap<string, string>): HtmlElement {
    // A paragraph can't hold a block, so "<p>One<div>" makes siblings. A paragraph around a table
    // stays open while its cells are filled.
    if (BLOCKS.has(tag)) this.#end(PARAGRAPH, CELL_OR_TABLE);
    const ends = ENDS.get(tag);
    // In "<ul><li>Water<ol><li>" the inner list stops the search, so the outer item stays open.
    if (ends) this.#end(...ends);
    const element: HtmlElement = { tag, attributes, children: [] };
    this.add(element);
    // With the root counted, at most 100 elements are open. One that isn't pushed still joins the
    // tree, but what follows lands beside it.
    if (!VOID.has(tag) && this.#open.length < MAX_DEPTH) this.#open.push(element);
    return element;
  }

  close(tag: string): void {
    // An end tag within a table can't close a block around that table. Only the table's own end
    // may reach past everything.
    if (BLOCKS.has(tag)) this.#end(names(tag), tag === "table" ? names("") : TABLE);
    // A stray end of a link or an emphasis can't end the section around it.
    else this.#end(names(tag), BLOCKS);
  }

  /** Ends the innermost of these elements with all that is in it. */
  #end(tags: ReadonlySet<string>, outside: ReadonlySet<string>): void {
    for (let depth = this.#open.length - 1; depth > 0; depth--) {
      const tag = this.#open[depth]?.tag ?? "";
      if (tags.has(tag)) {
        // Cutting the stack closes the element and all those opened within it.
        this.#open.length = depth;
        return;
      }
      if (outside.has(tag)) return;
    }
  }
}

type Markup =
  | {
      readonly kind: "start";
      readonly tag: string;
      readonly attributes: ReadonlyMap<string, string>;
      readonly end: number;
    }
  | { readonly kind: "end"; readonly tag: string; readonly end: number }
  | { readonly kind: "comment" | "text"; readonly end: number };

/** Reads the markup that begins here, if it is any. */
function readMarkup(html: string, at: number): Markup {
  const behind = (text: string, from: number) => {
    const found = html.indexOf(text, from);
    return found === -1 ? html.length : found + text.length;
  };
  // The search starts at the opening dashes, so that "<!-->" is a complete comment.
  if (html.startsWith("<!--", at)) return { kind: "comment", end: behind("-->", at + 2) };
  if (/[!?]/.test(html[at + 1] ?? "")) return { kind: "comment", end: behind(">", at) };

  // The sticky flag ties the match to this place, and a name must begin with a letter.
  const name = /<(\/?)([a-z][^\s/>]*)/iy;
  name.lastIndex = at;
  const [whole, slash, written = ""] = name.exec(html) ?? [];
  if (whole === undefined) return { kind: "text", end: at + 1 };
  const tag = written.toLowerCase();
  if (slash) return { kind: "end", tag, end: behind(">", at) };
  const { attributes, end } = readAttributes(html, at + whole.length);
  // The closing sign is sought behind the attributes, so a ">" within quotes doesn't end the tag.
  return { kind: "start", tag, attributes, end: behind(">", end) };
}

const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map();

function readAttributes(html: string, start: number) {
  if (html[start] === ">") return { attributes: NO_ATTRIBUTES, end: start };
  const attributes = new Map<string, string>();
  const attribute = /[\s/]*([^\s/>][^\s/>=]*)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]*)))?/y;
  attribute.lastIndex = start;
  let end = start;
  for (let found = attribute.exec(html); found; found = attribute.exec(html)) {
    end = attribute.lastIndex;
    const [, name = "", inDouble, inSingle, bare = ""] = found;
    const key = name.toLowerCase();
    // Of repeated attributes the first one counts, as in browsers. One without a value gets empty
    // text.
    if (!attributes.has(key)) attributes.set(key, decodeEntities(inDouble ?? inSingle ?? bare));
  }
  return { attributes, end };
}

/** All text in a node. */
export const textOf = (node: HtmlNode): string =>
  typeof node === "string" ? node : node.children.map(textOf).join("");

/** The elements that fit, in the order of the page. */
export function* findElements(
  element: HtmlElement,
  fits: (element: HtmlElement) => boolean,
): Generator<HtmlElement> {
  for (const child of element.children) {
    if (typeof child === "string") continue;
    // Elements that fit are searched as well, and a caller who wants only the first can stop here.
    if (fits(child)) yield child;
    yield* findElements(child, fits);
  }
}
