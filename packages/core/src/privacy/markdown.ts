import type { Message, Part } from "@velmora/protocol/messages";

type ShownMessage = Pick<Message, "role" | "kind" | "parts">;

/** A conversation as a document for people: what was said, and which tools were used. */
export function markdown(title: string, branch: readonly ShownMessage[]): string {
  const blocks = branch
    .filter(({ role, kind }) => role !== "tool" && kind === "normal")
    .map(({ role, parts }) => {
      const heading = role === "user" ? "## You" : "## Assistant";
      return [heading, ...parts.flatMap(shownText)].join("\n\n");
    });
  return `${[`# ${title || "Untitled"}`, ...blocks].join("\n\n")}\n`;
}

function shownText(part: Part): string[] {
  if (part.type === "text") return [part.text];
  return part.type === "tool_call" ? [`*Used ${part.name}*`] : [];
}
