import { createHash, randomUUID } from "node:crypto";
import { SERVICES } from "@velmora/protocol/build";
import { isRecord, parseJson, str } from "../../loose-values.ts";
import { sendSignedIn } from "../sign-in/send-signed-in.ts";
import { type ChatGptCredentials, ChatGptSignedOut, type PlanAccess } from "./chatgpt-auth.ts";
import { codexClientVersion } from "./codex-client-version.ts";

export const CHATGPT_BASE_URL = SERVICES.chatGpt.api;

/** Fields of the Responses API that the plan's service refuses. */
const DROPPED = ["max_output_tokens", "temperature", "top_p"];

/** It refuses a request without any. */
const USUAL_INSTRUCTIONS = "You are a helpful assistant.";

/**
 * Sends requests for OpenAI's API to the service of the ChatGPT plans, rewritten as it wants them
 * and signed in. Takes an address with its options; those of a `Request` aren't read.
 * @param parallel whether a model takes several tool calls in one reply
 */
export function codexFetch(
  inner: typeof fetch,
  auth: PlanAccess,
  parallel: (model: string) => boolean = () => true,
): typeof fetch {
  return async (input, init = {}) => {
    const { pathname } = new URL(input instanceof Request ? input.url : input);
    const request = await rewritten(pathname, init, { inner, parallel });
    return sendSignedIn(auth, ChatGptSignedOut, async (credentials) => {
      const response = await inner(request.url, signed(request, credentials));
      auth.observe(response.headers);
      return response;
    });
  };
}

interface PlanRequest {
  readonly url: string;
  readonly init: RequestInit;
  readonly sessionId: string;
  readonly headers: Readonly<Record<string, string>>;
}

async function rewritten(
  pathname: string,
  init: RequestInit,
  {
    inner,
    parallel,
  }: { readonly inner: typeof fetch; readonly parallel: (model: string) => boolean },
): Promise<PlanRequest> {
  const [images] = /\/images\/(?:generations|edits)$/.exec(pathname) ?? [];
  if (images) {
    return { url: CHATGPT_BASE_URL + images, init, sessionId: randomUUID(), headers: {} };
  }
  if (pathname.endsWith("/models")) {
    const version = encodeURIComponent(await codexClientVersion(inner));
    const url = `${CHATGPT_BASE_URL}/models?client_version=${version}`;
    return { url, init, sessionId: randomUUID(), headers: {} };
  }
  const url = `${CHATGPT_BASE_URL}/responses`;
  const headers = { accept: "text/event-stream" };
  const body = typeof init.body === "string" ? parseJson(init.body) : undefined;
  if (!isRecord(body)) return { url, init, sessionId: randomUUID(), headers };
  // The service finds what it cached of a prompt by this id.
  const hash = createHash("sha256").update(str(body.instructions) ?? "");
  const sessionId = hash.digest("hex").slice(0, 32);
  const kept = Object.entries(body).filter(([field]) => !DROPPED.includes(field));
  const planBody = {
    instructions: USUAL_INSTRUCTIONS,
    parallel_tool_calls: parallel(str(body.model) ?? ""),
    ...Object.fromEntries(kept),
    store: false,
    stream: true,
    prompt_cache_key: sessionId,
  };
  return { url, init: { ...init, body: JSON.stringify(planBody) }, sessionId, headers };
}

function signed(
  { init, sessionId, headers: ofRequest }: PlanRequest,
  { accessToken, accountId, installationId }: ChatGptCredentials,
): RequestInit {
  const headers = new Headers(init.headers);
  const own = {
    authorization: `Bearer ${accessToken}`,
    "chatgpt-account-id": accountId,
    originator: "velmora",
    "openai-beta": "responses=experimental",
    "session-id": sessionId,
    "x-codex-installation-id": installationId,
    "user-agent": "Velmora",
    ...ofRequest,
  };
  for (const [name, value] of Object.entries(own)) headers.set(name, value);
  return { ...init, headers: Object.fromEntries(headers) };
}
