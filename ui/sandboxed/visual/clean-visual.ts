const neverShown = "iframe, frame, frameset, object, embed, base, link, meta";
const animations = ["animate", "set", "animatetransform", "animatemotion"];
const addressAttributes = ["href", "xlink:href", "src", "action", "formaction"];

/**
 * Parses what a model wrote and takes out what may not be there: pages within the page, addresses that
 * run code, and, as long as it isn't finished, everything that acts by itself.
 */
export function cleanVisual(html: string, final: boolean): Document {
  const page = new DOMParser().parseFromString(html, "text/html");
  cleanTree(page, final);
  return page;
}

function cleanTree(root: ParentNode, final: boolean): void {
  for (const element of [...root.querySelectorAll("*")]) {
    if (isRemoved(element, final)) element.remove();
    else cleanAttributes(element, final);
    if (element instanceof HTMLTemplateElement) cleanTree(element.content, final);
  }
}

function isRemoved(element: Element, final: boolean): boolean {
  const name = element.localName.toLowerCase();
  if (element.matches(neverShown)) return true;
  if (name === "script")
    return !final || element.hasAttribute("src") || !(element instanceof HTMLScriptElement);
  return !final && animations.includes(name);
}

function cleanAttributes(element: Element, final: boolean): void {
  for (const { name, value } of [...element.attributes]) {
    const lower = name.toLowerCase();
    const isHandler = !final && lower.startsWith("on");
    const runsCode = addressAttributes.includes(lower) && isCodeAddress(value);
    if (isHandler || lower === "srcdoc" || runsCode) element.removeAttribute(name);
  }
}

/** Browsers overlook blanks and control characters within a scheme's name. */
function isCodeAddress(value: string): boolean {
  const address = value.replace(/[\s\p{C}]/gu, "").toLowerCase();
  return /^(?:javascript:|vbscript:|data:text\/html)/.test(address);
}
