import type { RunEvent } from "@velmora/protocol/domain";
import type { Message } from "@velmora/protocol/messages";
import { render, type TemplateOverrides, template } from "../../prompts/template.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import { type Calibration, DEFAULT_CHARS_PER_TOKEN } from "../context/calibration.ts";
import type { LearnedWindows } from "../context/learned-windows.ts";
import type { ResolvedModel, UsageEntry } from "../ports.ts";
import { collectText } from "../side-requests/collect-text.ts";
import { summarize } from "./summarize.ts";
import { renderForSummary } from "./summary-transcript.ts";

export interface SummaryOptions {
  readonly signal: AbortSignal;
  /** The model of the conversation. */
  readonly current: ResolvedModel;
  readonly summaryTokens: number;
  /** What the person wants the summary to be about. */
  readonly focus?: string | undefined;
  readonly emit: (event: RunEvent) => void;
}

export interface WriteSummaryDeps {
  readonly promptOverrides: () => TemplateOverrides;
  readonly recordUsage: (entry: UsageEntry) => void;
  readonly windows: Pick<LearnedWindows, "lengthOf">;
  /** The model for side work next to the current one, or null when none is set. */
  readonly smallModel: (
    current: string | null,
    userId: string | null,
  ) => Promise<ResolvedModel | null>;
}

export interface WrittenSummary {
  readonly text: string;
  /** The ref of the model that wrote it. */
  readonly model: string;
}

/** Has messages summarized: by the small model first, then by the conversation's own. */
export async function writeSummary(
  deps: WriteSummaryDeps,
  calibration: Calibration,
  session: SessionRow,
  messages: readonly Message[],
  state: string,
  options: SummaryOptions,
): Promise<WrittenSummary> {
  const { current, signal, focus, emit } = options;
  const { id: sessionId, userId, mode } = session;
  const small = await deps.smallModel(current.info.ref, userId);
  const attempts = [
    ...(small && small.info.ref !== current.info.ref ? [{ model: small, scale: 1 }] : []),
    { model: current, scale: 1 },
    // What overflowed or was cut off at full size may pass in smaller pieces.
    { model: current, scale: 0.5 },
  ];
  const focusLine = focus ? `\nFocus especially on: ${focus}` : "";
  const system = render(template("compaction", deps.promptOverrides()), { focus: focusLine });
  const blocks = messages.map(renderForSummary);

  let failure: unknown = new Error("No summary was written");
  for (const { model, scale } of attempts) {
    if (signal.aborted) break;
    const { ref, maxOutput } = model.info;
    const contextLength = deps.windows.lengthOf(model.info);
    const summarizer = {
      contextLength,
      // Too hopeful a number costs a whole attempt.
      charsPerToken: Math.min(calibration.charsPerToken(ref), DEFAULT_CHARS_PER_TOKEN),
      complete: (user: string, maxOutputTokens: number) =>
        collectText(model, {
          system: [{ text: system }],
          user,
          maxOutputTokens,
          signal,
          queue: {
            priority: session.parentSessionId === null ? "foreground" : "subagent",
            owner: sessionId,
            onWait: (ahead) => emit({ type: "queued", ahead }),
          },
          onUsage: (usage) =>
            deps.recordUsage({ model: model.info, sessionId, userId, mode, usage }),
        }),
    };
    const tokens = Math.min(options.summaryTokens, maxOutput, Math.floor(contextLength / 4));
    try {
      const text = (await summarize(summarizer, blocks, state, tokens, scale)).trim();
      if (text) return { text, model: ref };
      failure = new Error("The summary came back empty");
    } catch (error) {
      failure = error;
    }
  }
  throw signal.aborted ? new Error("Compaction was stopped") : failure;
}
