import { countLabel } from "./count-words.ts";
import type { StepDescription } from "./describe-tool-step.ts";
import { asList, asString, type ToolInput } from "./tool-call-input.ts";

/** Actions that only look at a page; "read a page" says all of them. */
export const readingBrowserActions = new Set(["read", "find", "screenshot", "tabs"]);

/** What a call of the browser tool did. What changes a page comes with the model's own words for it. */
export function describeBrowserStep(input: ToolInput): StepDescription {
  const [verb, target = ""] = words(input);
  return { verb, target };
}

function words(input: ToolInput): readonly [verb: string, target?: string] {
  const summary = asString(input.summary);
  if (summary) return [summary];
  switch (input.action) {
    case "open":
    case "navigate":
      return ["Opened", asString(input.url) || "a tab"];
    case "back":
      return ["Went back a page"];
    case "read":
      return ["Read", "the page"];
    case "find":
      return ["Searched the page for", asString(input.query)];
    case "click":
      return ["Clicked in the page"];
    case "type":
      return ["Typed", asString(input.text)];
    case "key":
      return ["Pressed", asList(input.keys).join("+")];
    case "scroll":
      return ["Scrolled the page"];
    case "select":
      return ["Selected", asString(input.option)];
    case "screenshot":
      return ["Took a screenshot", "of the page"];
    case "tabs":
      return ["Looked at the open tabs"];
    case "close":
      return ["Closed a tab"];
    case "browsers":
      return ["Looked up browsers"];
    case "batch":
      return ["Worked in the page:", countLabel(asList(input.steps).length, "step")];
    default:
      return ["Used the browser"];
  }
}
