import { isRecord, RpcError, type RpcErrorBody } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";

/** A file-system failure that we found ourselves, in the form of the system's own. */
export const ioError = (code: string, message: string, more: object = {}): RpcError =>
  new RpcError(RunnerErrorCode.IO, `${code}: ${message}`, { ...more, code });

export const cancelled = (): RpcError => new RpcError(RunnerErrorCode.Cancelled, "Cancelled");

export const invalidParams = (message: string): RpcError =>
  new RpcError(RunnerErrorCode.InvalidParams, message);

export const unknownId = (what: string, id: string): RpcError =>
  new RpcError(RunnerErrorCode.ShellRestarted, `This runner knows no ${what} ${id}`);

export const isMissing = (error: unknown): error is { readonly code: "ENOENT" | "ENOTDIR" } =>
  isRecord(error) && (error.code === "ENOENT" || error.code === "ENOTDIR");

/** The failure as it travels: the system's failures keep their name in `data.code`. */
export function errorBody(error: unknown): RpcErrorBody {
  if (error instanceof RpcError) {
    return { code: error.code, message: error.message, data: error.data };
  }
  if (!(error instanceof Error)) return { code: RunnerErrorCode.Internal, message: String(error) };
  const { message } = error;
  const code = "code" in error ? error.code : undefined;
  if (typeof code !== "string") return { code: RunnerErrorCode.Internal, message };
  // Node.js refuses some values itself, such as a path with a zero character.
  if (code.startsWith("ERR_INVALID_ARG")) return { code: RunnerErrorCode.InvalidParams, message };
  if (code.startsWith("ERR_")) return { code: RunnerErrorCode.Internal, message };
  return { code: RunnerErrorCode.IO, message, data: { code } };
}
