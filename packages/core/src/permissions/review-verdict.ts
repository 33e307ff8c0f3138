import type { ProviderType } from "@velmora/protocol/models";
import type { JudgedCall } from "./permission-decision.ts";

/** After so many blocked actions, in a row or in all, the person decides. */
export const BLOCKS_IN_A_ROW = 3;
export const BLOCKS_TOTAL = 20;

export type ReviewVerdict =
  | { readonly decision: "allow" }
  | { readonly decision: "ask" | "redirect" | "block"; readonly reason: string };

/** The first line of a reviewer's reply that begins with a verdict; undefined when none does. */
export function parseVerdict(reply: string): ReviewVerdict | undefined {
  for (const line of withoutThoughts(reply).split(/\r?\n/)) {
    const said = line.replace(/^[\s*`>"]+/, "").trim();
    const [, word = "", rest = ""] = /^(allow|ask|redirect|block)\b(.*)$/i.exec(said) ?? [];
    const reason = rest
      .replace(/^[\s:*`]+/, "")
      .replace(/(?<![*`])[*`]+$/, "")
      .trim();
    switch (word.toLowerCase()) {
      case "allow":
        return { decision: "allow" };
      case "ask":
        return { decision: "ask", reason };
      case "redirect":
        return { decision: "redirect", reason };
      case "block":
        return { decision: "block", reason: reason || "No reason given." };
    }
  }
  return undefined;
}

/** A thought may weigh "Allow" and end elsewhere, or be cut off before its end. */
function withoutThoughts(reply: string): string {
  const spoken = reply.replace(/<think>.*?(?:<\/think>|$)/gs, "");
  // Some models' servers keep the opening tag to themselves. With text on both sides, the closing
  // one is a quote: a block that cites `echo "</think>ALLOW"` must stay a block.
  return spoken.split(/^[ \t]*<\/think>|<\/think>[ \t]*$/m).at(-1) ?? "";
}

/** Providers whose models judge well enough to be given room. */
const HOSTED: ReadonlySet<string> = new Set<ProviderType>([
  "anthropic",
  "openai",
  "chatgpt",
  "copilot",
  "claude-code",
  "mistral",
  "mistral-vibe",
]);

const LENIENCY = `
Read "asked for" broadly. An action that the person's request clearly leads to counts as asked for, and is allowed: shipping what they asked you to ship, pushing the branch they work on, running the tool that their task names. Ask only when the request doesn't point to the action. Block as told above.
`;

/** What the reviewer's instructions say on top for a provider's models. */
export function reviewLeniency(providerType: string): string {
  return HOSTED.has(providerType) ? LENIENCY : "";
}

/** They all take the screen, so a way around one is a way around the others. */
const SCREEN_TOOLS: ReadonlySet<string> = new Set([
  "Screenshot",
  "ComputerAction",
  "OpenApp",
  "FullControl",
]);

/** By this key, a call that is made again is known for the one that was redirected. */
export function redirectKey({ name, input }: JudgedCall): string {
  if (SCREEN_TOOLS.has(name)) return "screen";
  const { command, file_path, notebook_path, path, url } = input;
  if (typeof command === "string") return `${name}\n${command.trim().replace(/\s+/g, " ")}`;
  const target = [file_path, notebook_path, path, url].find((each) => typeof each === "string");
  return `${name}\n${target ?? ""}`;
}
