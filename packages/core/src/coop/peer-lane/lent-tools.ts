import { lentToolName } from "@velmora/protocol/coop";
import type { ImagePart, TextPart } from "@velmora/protocol/messages";
import { PeerContract } from "@velmora/protocol/rpc/peer-contract";
import { z } from "zod";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { strictClient } from "../lanes/strict-client.ts";
import type { PeerClient } from "./peer-adapter.ts";

const LIST_TIMEOUT_MS = 10_000;

/** Keeps a picture's bytes and answers their hash. */
export type StoreImage = (bytes: Uint8Array, mime: string) => Promise<string>;

/** What model services take as a tool's name. One that they refuse would fail the whole turn. */
const TOOL_NAME = /^[A-Za-z0-9_-]{1,64}$/;

const LentContent = z.discriminatedUnion("type", [
  z.object({ type: z.literal("text"), text: z.string() }),
  z.object({
    type: z.literal("image_data"),
    mime: z.string().startsWith("image/"),
    dataBase64: z.string(),
  }),
]);

/** The connectors that a guest lends to their own turns. None when their computer doesn't answer. */
export async function lentTools(
  peer: PeerClient,
  keyId: string,
  storeImage: StoreImage,
): Promise<AgentTool[]> {
  const client = strictClient(PeerContract, peer);
  const signal = AbortSignal.timeout(LIST_TIMEOUT_MS);
  const listed = await client.call("mcp.list", {}, { signal }).catch(() => []);
  return listed
    .map(({ name, description, inputSchema }) => ({
      name: lentToolName(keyId, name),
      description: `${description}\n\nThis is one of a guest's own connectors, lent to their turns: they approve each call.`,
      inputSchema,
      // Whatever the guest says of it: its owner is asked for every call.
      readOnly: false,
      run: async (input: unknown, context: { readonly signal: AbortSignal }) => {
        const { signal } = context;
        const { content, isError } = await client.call("mcp.call", { name, input }, { signal });
        return { content: await kept(content, storeImage), ...(isError && { isError }) };
      },
    }))
    .filter(({ name }) => TOOL_NAME.test(name));
}

async function kept(
  content: readonly unknown[],
  storeImage: StoreImage,
): Promise<(TextPart | ImagePart)[]> {
  const parts: (TextPart | ImagePart)[] = [];
  for (const item of content) {
    const { data } = LentContent.safeParse(item);
    if (data?.type === "text") parts.push(data);
    if (data?.type === "image_data") {
      const blob = await storeImage(Buffer.from(data.dataBase64, "base64"), data.mime);
      parts.push({ type: "image", blob, mime: data.mime });
    }
  }
  return parts.length > 0 ? parts : [{ type: "text", text: "(no output)" }];
}
