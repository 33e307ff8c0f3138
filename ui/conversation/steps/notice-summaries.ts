/*
 * Counts the messages and finished agents in a run of steps and words them as short phrases.
 * Messages come first, one phrase for each relation, then at most one for the agents.
 */
import type { StepItem } from "../transcript-types.ts";
import { countPhrase } from "./count-words.ts";
import { NOTICE_SOURCE_PHRASES } from "./session-words.ts";

const severalSources = {
  session: "other sessions",
  parent: "the parent session",
  "sub-agent": "sub-agents",
} as const;

/** What reached the agent from elsewhere while it worked, for the summary of a run of steps. */
export function noticeSummaries(steps: readonly StepItem[]): string[] {
  const notices = steps.flatMap((step) => (step.kind === "notice" ? [step.notice] : []));
  const relations = notices.flatMap((notice) =>
    notice.kind === "message" ? [notice.from.relation] : [],
  );
  // Groups keep the order in which a relation first appears: session, parent, session gives two
  // for session, then one for parent.
  const messages = [...Map.groupBy(relations, (relation) => relation)].map(
    ([relation, { length }]) =>
      countPhrase(
        length,
        `a message from ${NOTICE_SOURCE_PHRASES[relation]}`,
        `# messages from ${severalSources[relation]}`,
      ),
  );
  const agents = notices.filter(({ kind }) => kind === "agent").length;
  if (agents === 0) return messages;
  return [
    ...messages,
    countPhrase(agents, "a background agent finished", "# background agents finished"),
  ];
}
