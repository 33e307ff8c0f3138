/*
 * Answers with the current moment in two forms, the local time of a given zone and UTC. Clock and
 * zone are injected, and the clock is read anew on each call, so the answer moves on while a
 * session runs. The UTC formatter is exported because the usage tool writes its reset times with
 * it.
 */
import { z } from "zod";
import { localDate } from "../../agent/context/local-date.ts";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";

export interface TimeToolDeps {
  readonly now: () => number;
  readonly timeZone: string;
}

export const createTimeTool = ({ now, timeZone }: TimeToolDeps): AgentTool =>
  defineTool({
    name: "Time",
    description: ({ tier }) =>
      tier === "compact"
        ? "Returns the current date and time."
        : 'Returns the current date, time and time zone. Use it when the time matters: how long ago something happened, how long a task has run, a deadline, "later today". The date in your environment block is that of the session\'s start and may be days old.',
    input: z.object({}),
    readOnly: true,
    run: async () => textOutput(timeText(now(), timeZone)),
  });

function timeText(instant: number, timeZone: string): string {
  // The 23-hour cycle writes midnight as 00, not 24. The long offset gives a zone name such as
  // `GMT+01:00`, from which the offset is cut below.
  const format = new Intl.DateTimeFormat("en-US", {
    timeZone,
    hourCycle: "h23",
    hour: "2-digit",
    minute: "2-digit",
    second: "2-digit",
    timeZoneName: "longOffset",
  });
  // Picking the parts by type keeps the result free of the punctuation that en-US would put
  // between them.
  const parts = new Map(format.formatToParts(instant).map(({ type, value }) => [type, value]));
  const clock = `${parts.get("hour")}:${parts.get("minute")}:${parts.get("second")}`;
  // Plain "GMT" stands for no offset.
  const offset = parts.get("timeZoneName")?.slice("GMT".length) || "+00:00";
  const { long } = localDate(instant, timeZone);
  return `${long} ${clock} (${timeZone}, UTC${offset}); UTC ${utcSeconds(instant)}`;
}

/** As `2026-12-21T17:09:59Z`. */
export const utcSeconds = (instant: number): string =>
  new Date(instant).toISOString().replace(/\.\d+/, "");
