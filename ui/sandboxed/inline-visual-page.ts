/** The page that shows a visual which a model writes in the middle of its answer. */
import {
  type InlineVisualHostMessage,
  type InlineVisualPageMessage,
  SANDBOX_PING,
  SANDBOX_PONG,
} from "../client/sandbox-messages.ts";
import { cleanVisual } from "./visual/clean-visual.ts";
import { exportVisual } from "./visual/export-visual.ts";
import { createHeightReports } from "./visual/height-reports.ts";
import { runScripts } from "./visual/run-scripts.ts";
import { visualPolicy } from "./visual/visual-policy.ts";
import { visualStyles } from "./visual/visual-styles.ts";

type RenderMessage = Extract<InlineVisualHostMessage, { type: "inline:render" }>;

const root = document.documentElement;
const container = document.getElementById("inline-root") ?? document.body;
const tell = (message: InlineVisualPageMessage) => window.parent.postMessage(message, "*");
const tellError = (error: unknown) =>
  tell({ type: "inline:error", message: error instanceof Error ? error.message : String(error) });

/**
 * The markup put on the page last, and whether it was the finished one; null before the first
 * render. Once `final` is true here it is never replaced, and only from then on is an export
 * answered.
 */
let shown: { readonly html: string; readonly final: boolean } | null = null;
let generation = 0;
/**
 * Remembered because a visibility message may come before the visual's scripts listen; render
 * repeats it to them after they have run.
 */
let isVisible = true;
/**
 * The copies that showStyles put into the head last. Keeping them lets it take out exactly those
 * and leave the page's own style element alone.
 */
let addedStyles: HTMLStyleElement[] = [];

const style = document.createElement("style");
style.textContent = visualStyles;
const policy = document.createElement("meta");
policy.httpEquiv = "Content-Security-Policy";
policy.content = visualPolicy;
// Both go into the head before the page hears any message, so that the policy already holds when
// the first visual is inserted.
document.head.append(style, policy);

// They would wipe out the page, and with it everything that the app hears of the visual.
for (const name of ["open", "write", "writeln", "close"] as const) {
  Object.defineProperty(document, name, {
    value: () => {
      throw new Error(`Inline visuals cannot call document.${name}(); use DOM methods instead.`);
    },
  });
}

const reportHeight = createHeightReports(container, (height) =>
  tell({ type: "inline:height", height }),
);
// Capturing at the document comes before any handler on the clicked element. The composed path
// also finds a link around that element: a click on bold text within a link to `page.html` is held
// back, one within a link to `#part` goes through.
document.addEventListener(
  "click",
  (event) => {
    const leaves = event
      .composedPath()
      .some((target) => target instanceof Element && leadsAway(target));
    if (leaves) event.preventDefault();
  },
  { capture: true },
);
document.addEventListener("submit", (event) => event.preventDefault(), { capture: true });
window.addEventListener("error", ({ error, message }) => tellError(error ?? message));
window.addEventListener("unhandledrejection", ({ reason }) => tellError(reason));

// Only the embedding window is heard. An export asked for before the finished markup is shown gets
// no answer, so the asker can't count on one.
window.addEventListener("message", ({ source, data }: MessageEvent) => {
  if (source !== window.parent || typeof data !== "object" || data === null) return;
  if (data.type === SANDBOX_PING) window.parent.postMessage({ type: SANDBOX_PONG }, "*");
  else if (data.type === "inline:render" && isRenderMessage(data)) render(data).catch(tellError);
  else if (data.type === "inline:visibility") visibilityChanged(data.visible === true);
  else if (data.type === "inline:export" && shown?.final)
    tell({ type: "inline:export", html: exportVisual(shown.html, root.dataset.theme ?? "light") });
});
// Comes after the message listener is in place, so that a render sent in answer to it is heard.
tell({ type: "inline:ready" });

function leadsAway(element: Element): boolean {
  const address = element.getAttribute("href") ?? element.getAttribute("xlink:href");
  return element.localName === "a" && address !== null && !address.startsWith("#");
}

const isRenderMessage = (data: Record<keyof RenderMessage, unknown>): boolean =>
  typeof data.html === "string" &&
  typeof data.final === "boolean" &&
  (data.theme === "light" || data.theme === "dark") &&
  typeof data.reducedMotion === "boolean";

function visibilityChanged(visible: boolean): void {
  isVisible = visible;
  root.dataset.inlineVisible = String(visible);
  fire("inline:visibility", { visible });
  if (visible) reportHeight();
}

/**
 * A draft is shown inert and its scripts never run. Finished markup goes on to run them and ends
 * with `inline:rendered`.
 */
async function render({ html, final, theme, reducedMotion }: RenderMessage): Promise<void> {
  applyLook(theme, reducedMotion);
  // The same markup again changes the look at most. A draft that comes back unchanged with `final`
  // true does go on, since `shown.final` is still false: otherwise its scripts would never run. A
  // repeat of finished markup is answered at once and leaves the page as it is.
  if (shown?.html === html && (shown.final || !final)) {
    if (shown.final) tell({ type: "inline:rendered" });
    return;
  }
  // What people use already never changes under their hands.
  if (shown?.final) return;

  const own = ++generation;
  shown = { html, final };
  const { head, body } = cleanVisual(html, final);
  container.inert = !final;
  showStyles(head);
  copyAttributes(body);
  // Scripts among these copies don't run by being inserted; runScripts replaces them later.
  container.replaceChildren(
    ...Array.from(body.childNodes, (node) => document.importNode(node, true)),
  );
  reportHeight();
  if (!final) return;

  // Scripts from the visual's head move to the page's head. The mark lets the query below tell
  // them from the page's own scripts, and they come before those of the body, as in an ordinary
  // document.
  for (const script of head.querySelectorAll("script")) {
    const copy = document.importNode(script, true);
    copy.dataset.inlineWidget = "";
    document.head.append(copy);
  }
  const scripts = [
    ...document.head.querySelectorAll<HTMLScriptElement>("script[data-inline-widget]"),
    ...container.querySelectorAll("script"),
  ];
  await runScripts(scripts, () => own === generation, tellError);
  if (own !== generation) return;
  // Scripts that wait for their page to be there start now.
  document.dispatchEvent(new Event("DOMContentLoaded", { bubbles: true }));
  window.dispatchEvent(new Event("load"));
  fire("inline:visibility", { visible: isVisible });
  reportHeight();
  tell({ type: "inline:rendered" });
}

/**
 * The root's data attributes hold the current look: they show whether it changed, and an export
 * takes its theme from them. Visuals hear `inline:theme` only on a change.
 */
function applyLook(theme: string, reducedMotion: boolean): void {
  const motion = String(reducedMotion);
  const hasChanged = root.dataset.theme !== theme || root.dataset.reducedMotion !== motion;
  root.dataset.theme = theme;
  root.dataset.reducedMotion = motion;
  if (hasChanged) fire("inline:theme", { theme, reducedMotion });
  reportHeight();
}

function showStyles(head: HTMLElement): void {
  for (const old of addedStyles) old.remove();
  addedStyles = Array.from(head.querySelectorAll("style"), (each) =>
    document.importNode(each, true),
  );
  document.head.append(...addedStyles);
}

/**
 * The attributes are spread into an array first, as removing from the live list while walking it
 * would skip some. The background is set last, because a copied `style` attribute would overwrite
 * it.
 */
function copyAttributes(body: HTMLElement): void {
  for (const { name } of [...document.body.attributes]) document.body.removeAttribute(name);
  for (const { name, value } of body.attributes) document.body.setAttribute(name, value);
  document.body.style.setProperty("background", "transparent", "important");
}

function fire(name: string, detail: object): void {
  document.dispatchEvent(new CustomEvent(name, { detail }));
}
