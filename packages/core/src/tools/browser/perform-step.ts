/*
 * Checks the fields of an action that changes a page, sends it to the extension and answers the
 * tab. `need` throws before anything is sent, so an incomplete step leaves the page alone.
 */
import type { BrowserExtension } from "./browser-extension.ts";
import type { BrowserInput, BrowserStep } from "./browser-input.ts";
import { Tab } from "./extension-answers.ts";

/** What the model left out, in a sentence for it. */
export class InputProblem extends Error {
  override readonly name = "InputProblem";
}

/** The fields that an action can't do without. */
export function need<Input extends BrowserInput | BrowserStep, Name extends keyof Input & string>(
  input: Input,
  ...names: Name[]
): { readonly [Field in Name]: NonNullable<Input[Field]> } {
  // Only undefined counts as missing: an empty text for `type` or a `dy` of 0 passes.
  const missing = names.filter((name) => input[name] === undefined);
  if (missing.length > 0) {
    throw new InputProblem(`${input.action} needs ${missing.join(" and ")}.`);
  }
  return input as { readonly [Field in Name]: NonNullable<Input[Field]> };
}

/** Does what changes a page. Answers the tab as it is then. */
export async function performStep(
  extension: BrowserExtension,
  sessionId: string,
  step: BrowserStep,
): Promise<Tab> {
  // The action's name becomes part of the command: "click" is sent as "page.click".
  return extension.ask(sessionId, `page.${step.action}`, paramsOf(step), Tab);
}

function paramsOf(step: BrowserStep): Readonly<Record<string, unknown>> {
  switch (step.action) {
    case "navigate": {
      const { tab, url } = need(step, "tab", "url");
      return { tab, url };
    }
    case "back":
      return { tab: need(step, "tab").tab };
    case "click": {
      const { tab } = need(step, "tab");
      // A count of 0 is left out, just like a missing one.
      return { tab, ...target(step), ...(step.count && { count: step.count }) };
    }
    case "type": {
      const { tab, text } = need(step, "tab", "text");
      const { replace, submit } = step;
      return { tab, ...target(step), text, ...(replace && { replace }), ...(submit && { submit }) };
    }
    case "key": {
      const { tab, keys } = need(step, "tab", "keys");
      return { tab, keys };
    }
    case "scroll": {
      const { tab, dy } = need(step, "tab", "dy");
      return { tab, ...target(step), dy };
    }
    case "select": {
      // `ref` is required here although it isn't taken out: `target` adds it to the parameters.
      const { tab, option } = need(step, "tab", "ref", "option");
      return { tab, ...target(step), option };
    }
  }
}

/**
 * A point needs both coordinates: `x` without `y` is dropped. A ref and a point may both be sent.
 */
const target = ({ ref, x, y }: BrowserStep) => ({
  ...(ref !== undefined && { ref }),
  ...(x !== undefined && y !== undefined && { x, y }),
});
