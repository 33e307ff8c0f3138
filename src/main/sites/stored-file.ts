import type { AppConnection } from "../connection/app-connection.ts";
import type { ProcessHost } from "../host/process-host.ts";
import { fetchServerBlob } from "./server-blob.ts";

export interface WholeFile {
  readonly mime: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

/** A whole stored file, of the server or of this computer's backend; null when there is none. */
export async function readStoredFile(
  connection: Pick<AppConnection, "serverUrl" | "token">,
  host: Pick<ProcessHost, "readBlob">,
  sha256: string,
): Promise<WholeFile | null> {
  const { serverUrl, token } = connection;
  if (serverUrl === null) return await host.readBlob(sha256);
  const file = await fetchServerBlob({ serverUrl, token, fetch }, sha256);
  if (!file) return null;
  return { mime: file.mime, bytes: new Uint8Array(await new Response(file.body).arrayBuffer()) };
}
