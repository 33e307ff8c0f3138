import { appError, isRecord } from "@velmora/protocol/rpc/jsonrpc";

type Body = Readonly<Record<string, unknown>>;

/** Asks the server that gave out this page, outside the RPC connection: only so can it set cookies. */
export async function postJson(path: string, body: Body): Promise<Body> {
  const response = await fetch(new URL(path, document.baseURI), {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(body),
  });
  const answer: unknown = await response.json().catch(() => null);
  const fields = isRecord(answer) ? answer : {};
  if (response.ok) return fields;
  const { code, message } = fields;
  throw appError(
    typeof code === "string" ? code : "failed",
    typeof message === "string" ? message : `The server answered ${response.status}.`,
  );
}

export const authPost = (name: string, body: Body = {}) => postJson(`api/auth/${name}`, body);
