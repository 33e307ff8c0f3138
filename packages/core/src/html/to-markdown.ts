/*
 * Turns the content of a parsed HTML element into Markdown through two walks that share one tree.
 * The block walk in blocks gathers text and inline elements into a line, ends that line at each
 * visible block, and hands the block to #block, which returns to blocks for nested content. The
 * inline walk in #inline and #phrase writes what stands within a line. Results are plain strings
 * passed upwards: an empty one means there is nothing to write, and callers drop it.
 */
import { BLOCKS, findElements, type HtmlElement, type HtmlNode, textOf } from "./parse-html.ts";

export interface MarkdownOptions {
  /**
   * The base for relative links and image sources.
   */
  readonly pageUrl: string;
  /**
   * The outermost element is never asked about, because writing starts with its children.
   */
  readonly isHidden: (element: HtmlElement) => boolean;
}

const HEADING = /^h([1-6])$/;
const NEVER_SHOWN: ReadonlySet<string> = new Set(
  "button canvas datalist head iframe input object script select style svg template textarea title".split(
    " ",
  ),
);

/** Writes an element's content as Markdown, with absolute links. */
export const toMarkdown = (element: HtmlElement, options: MarkdownOptions): string =>
  new MarkdownWriter(options).blocks(element.children);

/**
 * Holds only the options, so its methods can call each other at any depth: open lines and list
 * numbers live in local variables.
 */
class MarkdownWriter {
  readonly #pageUrl: string;
  readonly #isHidden: (element: HtmlElement) => boolean;

  constructor({ pageUrl, isHidden }: MarkdownOptions) {
    this.#pageUrl = pageUrl;
    this.#isHidden = isHidden;
  }

  /** Blocks with an empty line between them; text beside them makes paragraphs. */
  blocks(nodes: readonly HtmlNode[]): string {
    const blocks: string[] = [];
    let line: HtmlNode[] = [];
    // May push an empty text, as between two adjacent blocks; the filter at the end removes it.
    const endLine = () => {
      blocks.push(tidy(this.#inline(line)));
      line = [];
    };
    for (const node of nodes) {
      if (typeof node === "string" || !holdsBlocks(node)) {
        // A hidden inline element is gathered too, and #phrase drops it later. A hidden block, in
        // contrast, is skipped without ending the line, so the text on both sides of it stays one
        // paragraph.
        line.push(node);
      } else if (!this.#isLeftOut(node)) {
        endLine();
        blocks.push(this.#block(node));
      }
    }
    endLine();
    return blocks.filter((block) => block.trim() !== "").join("\n\n");
  }

  #block(element: HtmlElement): string {
    const { tag, children } = element;
    const level = HEADING.exec(tag)?.[1];
    if (level) {
      const text = this.#oneLine({ ...element, children: withoutAnchors(children) });
      return text && `${"#".repeat(Number(level))} ${text}`;
    }
    switch (tag) {
      case "hr":
        return "---";
      case "pre":
        return codeBlock(element);
      case "ul":
      case "ol":
      case "menu":
        return this.#list(element);
      case "blockquote":
        // Empty lines get the mark as well, which keeps several paragraphs in one quote.
        return this.blocks(children).replace(/^/gm, "> ");
      case "table":
        return this.#table(element);
      default:
        return this.blocks(children);
    }
  }

  #list({ tag, attributes, children }: HtmlElement): string {
    // A start that is no number counts from 1.
    let number = Number.parseInt(attributes.get("start") ?? "1", 10) || 1;
    const items: string[] = [];
    for (const item of children) {
      if (typeof item === "string" || this.#isLeftOut(item)) continue;
      // A child that isn't an li, such as a list placed directly in a list, becomes an item of its
      // own.
      const blocks = this.blocks(item.tag === "li" ? item.children : [item]);
      if (!blocks) continue;
      // A list in an item follows its text at once.
      const text = blocks.replace(/^(.+)\n\n(?=- |\d+\. )/, "$1\n");
      // The number advances only here, after the empty and hidden items were passed over, so the
      // written numbers have no gaps.
      const mark = tag === "ol" ? `${number++}. ` : "- ";
      // Further lines are indented by the width of the mark, so that they stay in the item: three
      // blanks after "1. ", four after "10. ". Empty lines get none.
      items.push(mark + text.replace(/\n(?=[^\n])/g, `\n${" ".repeat(mark.length)}`));
    }
    // One item with an empty line inside spaces out the whole list.
    const isTight = items.every((item) => !item.includes("\n\n"));
    return items.join(isTight ? "\n" : "\n\n");
  }

  #table(table: HtmlElement): string {
    // Nested tables are searched for along with the rows, so that the layout check below can see
    // them.
    const rows = [...findElements(table, ({ tag }) => tag === "tr" || tag === "table")];
    const cells = rows.map(({ children }) =>
      children.filter((cell) => typeof cell !== "string" && /^t[dh]$/.test(cell.tag)),
    );
    // The 0 covers a table without rows, for which Math.max would otherwise give -Infinity.
    const columns = Math.max(0, ...cells.map((row) => row.length));
    // Old pages are laid out by tables; those hold other tables, or a single column.
    if (columns < 2 || rows.some(({ tag }) => tag === "table")) {
      return this.blocks(table.children);
    }

    // With at least two columns some row has cells, so lines[0] exists. It becomes the header even
    // if its cells are td, since a Markdown table needs one.
    const lines = cells
      .filter((row) => row.length > 0)
      .map((row) => {
        const texts = row.map((cell) => this.#oneLine(cell).replaceAll("|", "\\|"));
        // A row of one cell in a table of three columns gets two empty cells.
        const missing = new Array<string>(columns - row.length).fill("");
        return `| ${[...texts, ...missing].join(" | ")} |`;
      });
    const rule = `|${" --- |".repeat(columns)}`;
    const caption = table.children.filter(
      (child) => typeof child !== "string" && child.tag === "caption",
    );
    const title = this.blocks(caption);
    return `${title && `${title}\n\n`}${[lines[0], rule, ...lines.slice(1)].join("\n")}`;
  }

  /**
   * For headings and table cells, which a newline would cut short: a break becomes a blank.
   */
  #oneLine(node: HtmlNode): string {
    return tidy(this.#inline([node])).replace(/\s*\n\s*/g, " ");
  }

  #inline(nodes: readonly HtmlNode[]): string {
    // Newlines of the source turn into blanks here, so a newline that #phrase adds for a br keeps
    // its meaning.
    return nodes
      .map((node) => (typeof node === "string" ? node.replace(/\s+/g, " ") : this.#phrase(node)))
      .join("");
  }

  #phrase(element: HtmlElement): string {
    if (this.#isLeftOut(element)) return "";
    const { tag, attributes, children } = element;
    switch (tag) {
      case "br":
        return "\n";
      case "img":
        return this.#image(attributes);
      case "a":
        return this.#link(element);
      case "code":
      case "kbd":
      case "samp":
      case "tt":
        // Takes the bare text, because emphasis marks inside code would show up as characters.
        return framed(textOf(element).replace(/\s+/g, " "), "`");
      case "b":
      case "strong":
        return framed(this.#inline(children), "**");
      case "i":
      case "em":
        return framed(this.#inline(children), "_");
      case "del":
      case "s":
        return framed(this.#inline(children), "~~");
      default:
        // A block inside a line, as in a link or a cell, is padded so that its words don't run
        // into the neighbours: two paragraphs "a" and "b" give " a  b ", which tidy makes "a b".
        return BLOCKS.has(tag) ? ` ${this.#inline(children)} ` : this.#inline(children);
    }
  }

  #image(attributes: ReadonlyMap<string, string>): string {
    const source = attributes.get("src") ?? "";
    if (source === "" || /^\s*data:/i.test(source)) return "";
    const name = (attributes.get("alt") ?? "").replace(/\s+/g, " ");
    return `![${name}](${this.#absolute(source)})`;
  }

  #link({ attributes, children }: HtmlElement): string {
    const text = this.#inline(children);
    const target = attributes.get("href");
    // Without a usable target or any visible text, only the text is left.
    if (target === undefined || text.trim() === "" || /^\s*javascript:/i.test(target)) return text;
    return framed(text.replace(/\s+/g, " "), "[", `](${this.#absolute(target)})`);
  }

  #absolute(address: string): string {
    // URL.parse gives null for an address that it can't read, which then stays as written.
    const url = URL.parse(address, this.#pageUrl)?.href ?? address;
    // A blank or a parenthesis could end the target early, so such an address goes in angle
    // brackets. Parsing encodes blanks in a path but keeps parentheses, as in "/a_(b)".
    return /[\s()]/.test(url) ? `<${url}>` : url;
  }

  #isLeftOut(element: HtmlElement): boolean {
    return NEVER_SHOWN.has(element.tag) || this.#isHidden(element);
  }
}

/** Whether an element stands on its own lines: a block, or one that holds blocks, as custom ones do. */
function holdsBlocks(element: HtmlElement): boolean {
  if (BLOCKS.has(element.tag)) return true;
  // A link stays inline even around blocks, so that #phrase can write it as one link.
  if (element.tag === "a") return false;
  return element.children.some((child) => typeof child !== "string" && holdsBlocks(child));
}

/** Headings link to themselves, by their whole text or by a sign beside it. */
const withoutAnchors = (nodes: readonly HtmlNode[]): HtmlNode[] =>
  nodes.flatMap((node): HtmlNode[] => {
    if (typeof node === "string") return [node];
    const children = withoutAnchors(node.children);
    if (node.tag !== "a" || !node.attributes.get("href")?.startsWith("#")) {
      return [{ ...node, children }];
    }
    // A link "¶" has no letter or digit and goes away, while a link around the heading's words
    // leaves those words behind.
    return /[\p{L}\p{N}]/u.test(textOf(node)) ? children : [];
  });

const tidy = (text: string) =>
  text
    .replace(/[^\S\n]+/g, " ")
    .replace(/ ?\n ?/g, "\n")
    .trim();

/** Puts marks around a text, but not around the blanks at its ends. */
function framed(text: string, mark: string, end = mark): string {
  const inner = text.trim();
  // Marks around nothing would show as characters, and the split below needs a text that isn't
  // empty.
  if (inner === "") return text;
  const [before = "", after = ""] = text.split(inner, 2);
  return before + mark + inner + end + after;
}

function codeBlock(element: HtmlElement): string {
  // HTML ignores one newline right after the pre tag; further ones belong to the code.
  const code = textWithBreaks(element).replace(/^\n/, "").trimEnd();
  const classes = [element, ...findElements(element, ({ tag }) => tag === "code")]
    .map(({ attributes }) => attributes.get("class") ?? "")
    .join(" ");
  // The class "language-ts" gives "ts", and "lang-c++" gives "c++".
  const language = /(?:^|\s)lang(?:uage)?-([\w+#-]+)/.exec(classes)?.[1] ?? "";
  // The fence has to be longer than any run of backticks in the code: a run of four makes it five.
  let fence = "```";
  for (const [ticks] of code.matchAll(/`{3,}/g))
    if (ticks.length >= fence.length) fence = `${ticks}\``;
  return code && `${fence}${language}\n${code}\n${fence}`;
}

/**
 * Keeps whitespace as it is, since line breaks and indentation matter in code.
 */
function textWithBreaks(node: HtmlNode): string {
  if (typeof node === "string") return node;
  return node.tag === "br" ? "\n" : node.children.map(textWithBreaks).join("");
}
