import { isRecord, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";

/**
 * Undefined when the runner says that there is no such file. Any other failure, such as a lost
 * connection, tells nothing about the file.
 */
export async function unlessMissing<Answer>(answer: Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await answer;
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

const isMissing = (error: unknown) =>
  error instanceof RpcError &&
  error.code === RunnerErrorCode.IO &&
  isRecord(error.data) &&
  (error.data.code === "ENOENT" || error.data.code === "ENOTDIR");
