export type ConditionTest = (condition: string) => boolean | "unknown";

const blockOpener = /^<!-- if:(\S+) -->$/;
const blockEnd = "<!-- endif -->";
const inlineGuards = /<!-- if:(\S+) -->(.*?)<!-- endif -->/gs;

/**
 * Keeps a template's guarded lines and passages whose condition holds, and leaves a text that shows
 * no trace of the others: lists count on without gaps, and blank lines don't pile up.
 * Conditions are joined with `&`, and `!` negates one. `name` is told in errors.
 */
export function resolveGuards(text: string, test: ConditionTest, name: string): string {
  const holds = (conditions: string) =>
    conditions.split("&").every((term) => {
      const negated = term.startsWith("!");
      const answer = test(negated ? term.slice(1) : term);
      if (answer === "unknown")
        throw new Error(`Unknown condition "${term}" in prompt template ${name}`);
      return answer !== negated;
    });

  const kept: string[] = [];
  let block: "none" | "kept" | "dropped" = "none";
  for (const line of text.split("\n")) {
    const trimmed = line.trim();
    const opener = blockOpener.exec(trimmed);
    if (opener?.[1]) {
      if (block !== "none") throw new Error(`Nested guard in prompt template ${name}`);
      block = holds(opener[1]) ? "kept" : "dropped";
    } else if (trimmed === blockEnd) {
      if (block === "none") throw new Error(`Unmatched ${blockEnd} in prompt template ${name}`);
      block = "none";
    } else if (block !== "dropped") {
      kept.push(
        line.replace(inlineGuards, (_, conditions: string, passage: string) =>
          holds(conditions) ? passage : "",
        ),
      );
    }
  }
  if (block !== "none") throw new Error(`Unclosed guard in prompt template ${name}`);
  return collapseBlankLines(renumber(kept).join("\n"));
}

export const collapseBlankLines = (text: string): string => text.replace(/\n{3,}/g, "\n\n");

/** Numbers each run of list items from 1. */
function renumber(lines: readonly string[]): string[] {
  let count = 0;
  return lines.map((line) => {
    const item = /^\d+(\. .*)$/s.exec(line);
    count = item ? count + 1 : 0;
    return item ? `${count}${item[1]}` : line;
  });
}
