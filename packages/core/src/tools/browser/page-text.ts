/*
 * Turns the extension's answers into the text that the model reads: a line about the tab, then
 * elements, then page text with a hint where it goes on.
 */
import { tabSentence } from "@velmora/protocol/tool-texts";
import type { Page, PageElement, Tab } from "./extension-answers.ts";

/** Windows read from a result's beginning in this form which page it is about. */
export function tabLine(tab: Tab): string {
  const shared = tab.shared ? " · the person’s own tab, shared with this chat" : "";
  return `${tabFacts(tab)}${shared}`;
}

/**
 * Without the note on sharing, which `tabLine` adds and `pageText` leaves out.
 */
const tabFacts = ({ tab, title, url }: Tab) => tabSentence(tab, title, url);

/** A page for the model; `from` is where in the page's text its part of it begins. */
export function pageText(page: Page, from = 0): string {
  const lines = [tabFacts(page)];
  const { elements, text } = page;
  if (elements) {
    lines.push(elements.length > 0 ? `Elements (${elements.length}):` : "No usable elements.");
    lines.push(...elements.map(elementLine));
  }
  if (text) lines.push("", ...textLines(page, text, from));
  return lines.join("\n");
}

/**
 * Gives, for example, `[12] button "Send" (disabled)`. An empty name is dropped, but an empty
 * value is shown as `= ""`, so that the model can tell an empty field from an element without a
 * value.
 */
function elementLine({ ref, role, name, value, href, disabled, visible }: PageElement): string {
  return [
    `[${ref}] ${role}`,
    name ? JSON.stringify(name) : "",
    typeof value === "string" ? `= ${JSON.stringify(value)}` : "",
    href ? `→ ${href}` : "",
    disabled ? "(disabled)" : "",
    visible ? "" : "(off screen)",
  ]
    .filter((piece) => piece !== "")
    .join(" ");
}

function textLines({ truncated, textLength }: Page, text: string, from: number): string[] {
  const heading = from > 0 ? `Text, from character ${from}` : "Text";
  if (!truncated) return [`${heading}:`, text];
  if (typeof textLength !== "number") {
    return [`${heading}:`, text, "…(the page goes on: find looks through all of its elements)"];
  }
  // The end of this part is the start of the next: 4000 characters read from 8000 end at 12000, so
  // the model is told to read on from 12000.
  const end = from + text.length;
  const part = `characters ${from}–${end} of ${textLength}`;
  return [
    `${heading} (${part}; the rest of the page is not shown yet, so what you look for may be further on: read with from ${end}):`,
    text,
    `…(${part}: read with from ${end} for the next part)`,
  ];
}
