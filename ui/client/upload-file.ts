import type { AppContract } from "@velmora/protocol/rpc/contract";
import { createRpcClient, type RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import type { FileRef } from "@velmora/protocol/workspaces";
import { fileToBase64 } from "./file-to-base64.ts";
import { desktopBridge, isSidePanel } from "./platform.ts";
import { rpcClient } from "./rpc-client.ts";
import { WebSocketTransport, webSocketAddress } from "./transport/web-socket-transport.ts";

/** Stores a file with the server. `sessionId` names a conversation that belongs to another server. */
export async function uploadFile(file: File, mime: string, sessionId?: string): Promise<FileRef> {
  const input = {
    name: file.name || "Pasted file",
    mime,
    dataBase64: await fileToBase64(file),
    ...(sessionId && { sessionId }),
  };
  if (desktopBridge || isSidePanel) return rpcClient.call("files.upload", input);
  return withUploadLine((client) => client.call("files.upload", input));
}

interface UploadLine {
  readonly transport: WebSocketTransport;
  readonly client: RpcClientInterface<AppContract>;
  uploads: number;
}
let line: UploadLine | null = null;

/**
 * A browser sends files over a socket of their own, which is open while any are sent: a large one on a
 * slow line would otherwise hold up everything else, even the word to stop.
 */
async function withUploadLine<Result>(
  upload: (client: UploadLine["client"]) => Promise<Result>,
): Promise<Result> {
  line ??= openUploadLine();
  const mine = line;
  mine.uploads++;
  try {
    return await upload(mine.client);
  } finally {
    mine.uploads--;
    if (mine.uploads === 0) {
      mine.transport.close();
      line = null;
    }
  }
}

function openUploadLine(): UploadLine {
  const transport = new WebSocketTransport(webSocketAddress(document.baseURI));
  return { transport, client: createRpcClient({} as AppContract, transport), uploads: 0 };
}
