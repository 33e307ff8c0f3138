import type { ElicitRequest, ElicitResult } from "@modelcontextprotocol/client";
import type { McpManagerDeps } from "./connector-deps.ts";
import type { RunningCall } from "./running-calls.ts";

export interface ServerQuestion {
  /** The connector's name. */
  readonly server: string;
  readonly request: ElicitRequest["params"];
  /** Fires when the server needs no answer any more. */
  readonly signal: AbortSignal;
}

/** Puts a server's question to the person for whom it works on a call. */
export async function askPerson(
  call: RunningCall,
  { server, request, signal }: ServerQuestion,
  elicit: McpManagerDeps["elicit"],
): Promise<ElicitResult> {
  const { sessionId, callId } = call;
  const isForm = request.mode !== "url";
  // The person opens the page with a click: an address may not be a script or a program's.
  if (!isForm && !/^https?:$/.test(URL.parse(request.url)?.protocol ?? "")) {
    return { action: "decline" };
  }
  const asked = isForm ? { requestedSchema: request.requestedSchema } : { url: request.url };
  const question = { callId, server, message: request.message, ...asked };
  const { action, content } = await call.whileAsking(() =>
    elicit(sessionId, question, AbortSignal.any([call.signal, signal])),
  );
  return isForm && action === "accept" ? { action, content: content ?? {} } : { action };
}
