/** What the script in a guest's page tells. */
export interface PageFacts {
  readonly cursor?: string;
  readonly icon?: string | null;
}

export const GUEST_WORLD = "velmora-guest";
export const GUEST_BINDING = "velmoraGuest";

/**
 * Runs in each page of the pane, apart from the page's own scripts. Tells how the pointer looks and
 * which icon the page has, and draws drop-down lists in the page: a picture of it lacks those that the
 * system draws.
 */
export const GUEST_SCRIPT = `{
  const tell = (facts) => ${GUEST_BINDING}(JSON.stringify(facts));
  const sheet = new CSSStyleSheet();
  sheet.replaceSync("select:not([multiple], [size]), ::picker(select) { appearance: base-select; }");
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
  let cursor = "";
  const isText = (x, y) => {
    const range = document.caretRangeFromPoint(x, y);
    if (range?.startContainer.nodeType !== Node.TEXT_NODE) return false;
    range.selectNodeContents(range.startContainer);
    return [...range.getClientRects()].some(
      (box) => x >= box.left && x <= box.right && y >= box.top && y <= box.bottom,
    );
  };
  addEventListener("mousemove", ({ target, clientX, clientY }) => {
    if (!(target instanceof Element)) return;
    const styled = getComputedStyle(target).cursor;
    const next = styled !== "auto" ? styled : isText(clientX, clientY) ? "text" : "default";
    if (next !== cursor) tell({ cursor: (cursor = next) });
  }, { capture: true, passive: true });
  if (top === self) addEventListener("pageshow", () => {
    const link = document.querySelector("link[rel~=icon]");
    const icon = link?.href || new URL("/favicon.ico", location.href).href;
    tell({ icon: /^https?:/.test(icon) ? icon : null });
  });
}`;
