/*
 * Fills a person's memory through one window: a setting, a section written by hand, then a text to
 * import. The rule matches on the same constant that the import sends, so the two can't drift
 * apart, and it replies with the operations as JSON text.
 */
import type { Rule } from "@velmora/testkit/model-server/script";
import type { Window } from "../open-window.ts";

const told = "Ada bakes sourdough every weekend, and rows on Tuesdays.";

const ops = [
  {
    op: "create",
    section: "topic",
    title: "Bread",
    summary: "Bakes sourdough every weekend.",
    details: ["Has a gas oven that reaches 250 °C", "Prefers rye"],
  },
  {
    op: "create",
    section: "person",
    title: "Grace",
    summary: "Rows with Ada on Tuesdays.",
    details: ["Brings the coffee"],
  },
];

/** What the model makes of the text that `remember` hands in. */
export const memoryRule: Rule = {
  match: { kind: "memory", last: told },
  reply: [{ text: JSON.stringify({ ops }) }],
};

export async function remember(window: Window): Promise<void> {
  await window.call("settings.set", { path: ["memory", "manualEditing"], value: true });
  // The details are one string with a line for each, unlike the arrays in `ops`.
  await window.call("memory.update", {
    section: "preferences",
    summary: "Short answers. Metric units.",
    details: "Likes tables\nNo emoji",
  });
  await window.call("memory.import", { text: told });
}
