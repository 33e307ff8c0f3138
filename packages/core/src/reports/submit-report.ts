/** Sends a problem report to the collector, which wants a proof of work for each. */
import { hash } from "node:crypto";
import { APP } from "@velmora/protocol/app";
import type { ReportChat } from "@velmora/protocol/report-chat";
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import { contentHashInput, POW_HEADERS } from "@velmora/protocol/report-proof";
import { ReportChallenge, type ReportEnvelope, ReportReceipt } from "@velmora/protocol/reports";
import type { z } from "zod";
import type { HttpFetch } from "../http/follow-redirects.ts";
import { parseJson, rec } from "../loose-values.ts";
import { withoutTrailingSlashes } from "../providers/http/api-url.ts";
import { findNonce } from "./proof-of-work.ts";
import { ReportSendError } from "./report-send-error.ts";
import type { ReportScreenshot } from "./screenshot.ts";

export interface Report {
  readonly envelope: ReportEnvelope;
  readonly chat: ReportChat | null;
  readonly screenshots: readonly ReportScreenshot[];
}

export interface ReportCollector {
  readonly fetch: HttpFetch;
  readonly baseUrl: string;
}

/** What the form itself needs of the largest request. */
const FRAMING_BYTES = 64_000;
const MISUNDERSTOOD = "The report server gave an answer Velmora does not understand.";

/**
 * Builds and measures the parts before anything is asked, so a report that is too large costs no
 * request. Then come the challenge, the search for a nonce and the sending, in this order, as each
 * needs the result of the one before. Failures are thrown as ReportSendError, but a request that
 * is cancelled throws the signal's own reason.
 */
export async function submitReport(
  report: Report,
  to: ReportCollector,
  signal: AbortSignal,
): Promise<ReportReceipt> {
  const parts = partsOf(report);
  const agent = { "user-agent": `${APP.name}/${APP.version}` };

  const asked = { method: "POST", headers: agent, signal };
  const challenge = await answerOf(to, "/v1/challenge", asked, ReportChallenge);
  if (!challenge) throw new ReportSendError(`${MISUNDERSTOOD} Try again later.`);

  // The proof is for exactly these parts: the form below has to carry the same names and bytes
  // that are hashed here.
  const nonce = await findNonce(challenge, contentHash(parts), signal);
  if (nonce === null) {
    throw new ReportSendError(
      "The report server asked for more work than this computer could do. Try again later.",
    );
  }
  // No content type is set for the form among the headers, since fetch writes it itself, with the
  // boundary that separates the parts.
  const form = new FormData();
  for (const { name, file } of parts) form.append(name, file);
  const proof = { [POW_HEADERS.challenge]: challenge.challenge, [POW_HEADERS.nonce]: nonce };
  const sent = { method: "POST", headers: { ...agent, ...proof }, body: form, signal };
  const receipt = await answerOf(to, "/v1/reports", sent, ReportReceipt);
  // The status was a success here; only the body wasn't a receipt.
  if (!receipt) throw new ReportSendError(MISUNDERSTOOD);
  return receipt;
}

interface ReportPart {
  readonly name: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly file: File;
}

/**
 * Puts the envelope first, then the chat if there is one, then the screenshots in their order.
 * Hash and form both follow this order. Each limit has its own message, so that the person knows
 * what to leave out.
 */
function partsOf({ envelope, chat, screenshots }: Report): ReportPart[] {
  const json = (name: string, value: unknown) =>
    partOf(name, Buffer.from(JSON.stringify(value)), "application/json");
  const parts = [json("report", envelope)];
  // Only the envelope is in the list yet, so this measures it alone.
  if (size(parts) > REPORT_LIMITS.reportBytes) {
    throw new ReportSendError(
      "The diagnostics are too large to send. Leave them out, or save the report as a file.",
    );
  }
  if (chat) {
    const part = json("chat", chat);
    if (part.bytes.length > REPORT_LIMITS.chatBytes) {
      throw new ReportSendError(
        "The chat is too large to send. Leave it out, or save the report as a file.",
      );
    }
    parts.push(part);
  }
  parts.push(...screenshots.map(({ name, bytes, mime }) => partOf(name, bytes, mime)));
  // The sum counts contents only. Boundaries and the headers of each part come on top, and the
  // room kept back is for them.
  if (size(parts) > REPORT_LIMITS.bodyBytes - FRAMING_BYTES) {
    throw new ReportSendError(
      "The report is too large to send. Take out a screenshot or the chat.",
    );
  }
  return parts;
}

function partOf(name: string, bytes: Uint8Array<ArrayBuffer>, type: string): ReportPart {
  // "image/png" makes "shot0.png" of "shot0", and "application/json" makes "report.json" of
  // "report".
  const ending = type.slice(type.indexOf("/") + 1);
  return { name, bytes, file: new File([bytes], `${name}.${ending}`, { type }) };
}

const size = (parts: readonly ReportPart[]) =>
  parts.reduce((sum, { bytes }) => sum + bytes.length, 0);

/**
 * Hashes each part by itself, then hashes the list of names and hashes, so a changed name changes
 * the result as much as a changed byte.
 */
function contentHash(parts: readonly ReportPart[]): string {
  return sha256(
    contentHashInput(parts.map(({ name, bytes }) => ({ name, sha256: sha256(bytes) }))),
  );
}

const sha256 = (content: string | Uint8Array) => hash("sha256", content);

/** Null for an answer that isn't what was asked for. */
async function answerOf<Answer>(
  { fetch, baseUrl }: ReportCollector,
  path: string,
  request: RequestInit & { readonly signal: AbortSignal },
  schema: z.ZodType<Answer>,
): Promise<Answer | null> {
  const { ok, status, json } = await exchange(
    fetch,
    withoutTrailingSlashes(baseUrl) + path,
    request,
  );
  // A body that doesn't fit the schema gives no data instead of throwing, and the null lets the
  // caller choose the message.
  if (ok) return schema.safeParse(json).data ?? null;
  const { error } = rec(json);
  // The server's own words are shown only if they have 1 to 399 characters; otherwise the status
  // has to do.
  const isSentence = typeof error === "string" && error !== "" && error.length < 400;
  throw new ReportSendError(
    isSentence ? error : `The report server answered HTTP ${status}.`,
    status,
  );
}

async function exchange(
  fetch: HttpFetch,
  url: string,
  request: RequestInit & { readonly signal: AbortSignal },
) {
  // Reading the body is inside as well, so a connection that breaks off halfway counts as not
  // reached.
  try {
    const response = await fetch(url, request);
    return { ok: response.ok, status: response.status, json: parseJson(await response.text()) };
  } catch {
    // Cancelling makes fetch fail too. Without this line, it would be told as a lost connection.
    request.signal.throwIfAborted();
    throw new ReportSendError(
      "Couldn't reach the report server. Check the connection, or save the report as a file.",
    );
  }
}
