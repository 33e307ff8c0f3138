import { isRecord, RpcError } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";

/** Whether a runner refused a call with one of the `RunnerErrorCode`s. */
export const isRunnerError = (error: unknown, code: number): boolean =>
  error instanceof RpcError && error.code === code;

/** The name of the file-system failure that a runner answered, such as "ENOENT". */
export function fileErrorName(error: unknown): unknown {
  if (!(error instanceof RpcError) || error.code !== RunnerErrorCode.IO) return undefined;
  return isRecord(error.data) ? error.data.code : undefined;
}
