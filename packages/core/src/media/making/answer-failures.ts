import { type ToolOutput, textOutput } from "../../tools/agent-tool.ts";
import { ImageModelUnavailable } from "../registry/image-model-unavailable.ts";
import { ImageCallError } from "./image-call-error.ts";

/** The model that called reads why it got nothing. The person's stop and real faults are thrown. */
export async function answerFailures(
  signal: AbortSignal,
  work: () => Promise<ToolOutput>,
): Promise<ToolOutput> {
  try {
    return await work();
  } catch (error) {
    const isForModel = error instanceof ImageCallError || error instanceof ImageModelUnavailable;
    if (signal.aborted || !isForModel) throw error;
    return textOutput(error.message, true);
  }
}
