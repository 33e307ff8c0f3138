/*
 * Cleans a visual as finished markup and joins it with the policy and the shared styles into one
 * HTML document. The policy stands ahead of the styles and of everything from the visual, because
 * a policy in a meta element doesn't cover what comes before it.
 */
import { cleanVisual } from "./clean-visual.ts";
import { visualPolicy } from "./visual-policy.ts";
import { visualStyles } from "./visual-styles.ts";

/**
 * Ampersands go first; the other way round, the `&` of a new `&quot;` would be escaped again.
 */
const escapeAttribute = (value: string) => value.replaceAll("&", "&amp;").replaceAll('"', "&quot;");

/** A visual as a file that works by itself. */
export function exportVisual(html: string, theme: string): string {
  const { head, body } = cleanVisual(html, true);
  const attributes = Array.from(
    body.attributes,
    ({ name, value }) => ` ${name}="${escapeAttribute(value)}"`,
  );
  return [
    `<!doctype html><html data-theme="${theme}">`,
    '<head><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">',
    `<meta http-equiv="Content-Security-Policy" content="${visualPolicy}">`,
    `<style>${visualStyles.replace(/<\/(style)/gi, "<\\/$1")}</style>`,
    `${head.innerHTML}</head>`,
    `<body${attributes.join("")}>${body.innerHTML}</body></html>`,
  ].join("");
}
