import type { HtmlElement } from "../../html/parse-html.ts";

/** What one element has to be: `a.link#first[href^=http]`. */
interface Step {
  readonly tag: string | undefined;
  readonly id: string | undefined;
  readonly classes: readonly string[];
  readonly attributes: readonly (readonly [name: string, relation: string, value: string])[];
}

/**
 * The elements below `root` that a CSS selector names, in the order of the page. It knows tags,
 * classes, ids, attributes, and blanks and commas between them.
 */
export function selectElements(root: HtmlElement, selector: string): HtmlElement[] {
  const paths = selector.split(",").map((path) => path.trim().split(/\s+/).map(readStep));
  const selected: HtmlElement[] = [];
  const above: HtmlElement[] = [];
  const visit = ({ children }: HtmlElement) => {
    for (const child of children) {
      if (typeof child === "string") continue;
      if (paths.some((path) => leadsTo(path, child, above))) selected.push(child);
      above.push(child);
      visit(child);
      above.pop();
    }
  };
  visit(root);
  return selected;
}

export const classesOf = ({ attributes }: HtmlElement): string[] =>
  (attributes.get("class") ?? "").split(/\s+/);

function readStep(text: string): Step {
  const [tag] = /^[\w-]+/.exec(text) ?? [];
  const [, id] = /#([\w-]+)/.exec(text) ?? [];
  const attributes = text.matchAll(/\[([\w-]+)([*^]?=)([^\]]*)\]/g);
  return {
    tag,
    id,
    classes: [...text.matchAll(/\.([\w-]+)/g)].map(([, name = ""]) => name),
    attributes: [...attributes].map(([, name = "", relation = "", value = ""]) => [
      name,
      relation,
      value,
    ]),
  };
}

function leadsTo(
  path: readonly Step[],
  element: HtmlElement,
  above: readonly HtmlElement[],
): boolean {
  const last = path.at(-1);
  if (!last || !fits(last, element)) return false;
  const before = path.slice(0, -1);
  for (const ancestor of above.toReversed()) {
    const step = before.at(-1);
    if (step && fits(step, ancestor)) before.pop();
  }
  return before.length === 0;
}

function fits({ tag, id, classes, attributes }: Step, element: HtmlElement): boolean {
  if (tag !== undefined && tag !== element.tag) return false;
  if (id !== undefined && id !== element.attributes.get("id")) return false;
  const own = classesOf(element);
  return (
    classes.every((name) => own.includes(name)) &&
    attributes.every(([name, relation, value]) => {
      const actual = element.attributes.get(name) ?? "";
      if (relation === "*=") return actual.includes(value);
      return relation === "^=" ? actual.startsWith(value) : actual === value;
    })
  );
}
