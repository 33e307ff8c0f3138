import { isRecord, RpcError } from "@velmora/protocol/rpc/jsonrpc";

/** What to tell the person, and which settings page mends it, such as `settings/providers`. */
export interface ErrorDescription {
  readonly message: string;
  readonly fix?: string;
}

const dataOf = (error: unknown) =>
  error instanceof RpcError && isRecord(error.data) ? error.data : undefined;

/** The stable text by which callers tell the backend's refusals apart. */
export function errorCode(error: unknown): string | undefined {
  const code = dataOf(error)?.code;
  return typeof code === "string" ? code : undefined;
}

export function describeError(error: unknown): ErrorDescription {
  if (!(error instanceof Error)) return { message: "Something went wrong." };
  const fix = dataOf(error)?.fix;
  return { message: error.message, ...(typeof fix === "string" && fix ? { fix } : {}) };
}
