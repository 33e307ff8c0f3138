import type { TextPart } from "@velmora/protocol/messages";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Services } from "../services.ts";

export interface LentResult {
  readonly content: readonly (TextPart | ImageData)[];
  readonly isError?: true;
}

/** A picture itself: the host doesn't have the guest's files. */
interface ImageData {
  readonly type: "image_data";
  readonly mime: string;
  readonly dataBase64: string;
}

/** Runs a guest's own connector for the host of the session that they joined. */
export async function runLentTool(
  { blobs }: Services,
  tool: AgentTool,
  input: unknown,
  signal: AbortSignal,
): Promise<LentResult> {
  const nowhere = { sessionId: "", messageId: "", callId: "" };
  const { content, isError } = await tool.run(input, { ...nowhere, signal, emit: () => {} });
  const parts = await Promise.all(
    content.map(async (part) => {
      if (part.type === "text") return part;
      if (!blobs.info(part.blob)) return [];
      const dataBase64 = (await blobs.read(part.blob)).toString("base64");
      return { type: "image_data" as const, mime: part.mime, dataBase64 };
    }),
  );
  return { content: parts.flat(), ...(isError && { isError }) };
}
