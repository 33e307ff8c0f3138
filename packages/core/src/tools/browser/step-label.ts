/*
 * Picks a short progress line for a browser step by its action. Addresses go through place, which
 * prefers a search term over the host name, and quoted page or input text goes through quoted.
 * Both rely on clipped, which flattens text to one line and limits its length.
 */
import { cutText } from "../../cut-text.ts";
import type { BrowserInput, BrowserStep } from "./browser-input.ts";

const SEARCH_PARAMETERS = ["q", "query", "search_query", "p"];

/** What the person sees on the page while the agent works there. */
export function stepLabel(
  step: BrowserInput | BrowserStep,
  /** The name of the element that is meant. */
  element: string | undefined,
): string {
  switch (step.action) {
    case "open":
    case "navigate":
      return place(step.url);
    case "back":
      return "Going back…";
    case "read":
      return "from" in step && step.from ? "Reading further…" : "Reading page…";
    case "find":
      return `Finding ${quoted("query" in step ? step.query : "")} on page…`;
    case "screenshot":
      return "Looking at page…";
    case "click":
      return element?.trim() ? `Clicking ${quoted(element)}…` : "Clicking…";
    case "type":
      return step.text ? `Typing ${quoted(step.text)}…` : "Typing…";
    case "key":
      return step.keys?.length ? `Pressing ${step.keys.join("+")}…` : "Pressing a key…";
    case "scroll":
      // A missing or zero dy counts as scrolling down.
      return (step.dy ?? 0) < 0 ? "Scrolling up…" : "Scrolling down…";
    case "select":
      return `Choosing ${quoted(step.option)}…`;
    default:
      return "Working…";
  }
}

function place(address: string | undefined): string {
  const url = URL.parse(address ?? "");
  if (!url) return `Opening ${clipped(address ?? "the page", 60)}…`;
  // The first parameter present wins, in the order of the list, even when it is blank:
  // "?q=&query=cats" finds the empty q and so gets an "Opening" label.
  const search = SEARCH_PARAMETERS.map((name) => url.searchParams.get(name)).find(
    (value) => value !== null,
  );
  if (search?.trim()) return `Searching for “${clipped(search, 60)}”…`;
  const { pathname } = url;
  // "/docs/" is shown as "/docs"; a bare "/" or a path over 32 characters is left out.
  const path = pathname.length > 1 && pathname.length <= 32 ? pathname.replace(/\/$/, "") : "";
  return `Opening ${url.hostname.replace(/^www\./, "")}${path}…`;
}

const quoted = (text = "") => `“${clipped(text, 40)}”`;

function clipped(text: string, maxChars: number): string {
  const line = text.replace(/\s+/g, " ").trim();
  // One character is kept back for the ellipsis, so a limit of 40 asks for 39.
  return line.length > maxChars ? `${cutText(line, maxChars - 1).trimEnd()}…` : line;
}
