import { messageOf } from "../../message-of.ts";
import { type ToolOutput, textOutput } from "../agent-tool.ts";

/** What fails on the person's computer is a sentence that the model can go on from. */
export const orError = (work: () => Promise<ToolOutput>, lead = ""): Promise<ToolOutput> =>
  work().catch((error: unknown) => textOutput(`${lead}${messageOf(error)}`, true));
