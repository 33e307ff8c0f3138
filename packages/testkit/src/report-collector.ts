/*
 * Hands out challenges and accepts a problem report only when it comes with enough work done on
 * one of them. A POST for a challenge stores it with its difficulty and expiry; a POST with a
 * report uses it up, hashes the uploaded files and checks the proof, then compares the files with
 * what the report's envelope announces. The first check that fails decides the status of the
 * answer. Reports that pass every check are kept in order of arrival for a test to read.
 */
import { createHash, randomUUID } from "node:crypto";
import { ReportChat } from "@velmora/protocol/report-chat";
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import {
  contentHashInput,
  leadingZeroBits,
  POW_HEADERS,
  powInput,
} from "@velmora/protocol/report-proof";
import { ReportEnvelope } from "@velmora/protocol/reports";
import type { LoggedMediaRequest, MediaService } from "./media-server/media-server.ts";

export interface CollectedReport {
  readonly envelope: ReportEnvelope;
  readonly chat: ReportChat | null;
  readonly screenshots: readonly File[];
  /** Every byte that came, as text, to look for what must not be there. */
  readonly text: string;
}

/**
 * The service that takes problem reports. It refuses one without the proof of work for just what it
 * holds, and one whose parts aren't those that it announces. Serve it with `startMediaServer`.
 */
export class ReportCollector implements MediaService {
  readonly reports: CollectedReport[] = [];
  /** How many zero bits a proof needs. */
  bits = 8;
  /** How many reports it takes before it is too busy. */
  most = Number.POSITIVE_INFINITY;
  /** Answers each request in its place. */
  outage: (() => Response) | null = null;
  /**
   * Each challenge keeps the difficulty it was handed out with, so changing bits later affects
   * only new ones.
   */
  readonly #open = new Map<string, { readonly bits: number; readonly expiresAt: number }>();

  async answer(request: LoggedMediaRequest): Promise<Response> {
    if (this.outage) return this.outage();
    const { method, url, headers, body } = request;
    if (method !== "POST") return refusal(405, "Only POST is answered.");
    // Only the start has to match, so text after the version is allowed, as in Velmora/1.2.3 beta.
    if (!/^Velmora\/\d+\.\d+\.\d+/.test(headers.get("user-agent") ?? "")) {
      return refusal(403, "Only Velmora sends reports.");
    }
    if (url.pathname === "/v1/reports") return this.#take(request);
    if (url.pathname !== "/v1/challenge") return refusal(404, "No such page.");
    if (body.length > 0) return refusal(400, "A challenge is asked for without a body.");
    const asked = { bits: this.bits, expiresAt: Date.now() + 60_000 };
    const challenge = randomUUID();
    this.#open.set(challenge, asked);
    return Response.json({ challenge, ...asked });
  }

  async #take({ headers, body, form }: LoggedMediaRequest): Promise<Response> {
    if (this.reports.length >= this.most) {
      return refusal(429, "Too many reports today. Try again tomorrow.");
    }
    if (body.length > REPORT_LIMITS.bodyBytes) return refusal(413, "The report is too large.");
    // Only files count as parts: plain text fields are dropped, and a request without a form
    // yields an empty list.
    const parts = [...(form ?? [])].flatMap(([name, file]) =>
      typeof file === "string" ? [] : { name, file },
    );
    // From here on the challenge is spent, even if the parts are refused afterwards with 400, and
    // another try needs a new one. The refusals above, 429 and 413, leave it usable.
    if (!(await this.#isProven(headers, parts))) return refusal(403, "The proof of work is wrong.");

    const report = await readParts(parts);
    if (!report) return refusal(400, "The report isn't what it says it is.");
    // Latin-1 turns each byte into exactly one character, so image bytes survive too; a non-ASCII
    // letter shows up as its separate UTF-8 bytes.
    this.reports.push({ ...report, text: Buffer.from(body).toString("latin1") });
    return Response.json({ id: randomUUID(), receivedAt: Date.now() }, { status: 201 });
  }

  /** A challenge holds for one report. */
  async #isProven(headers: Headers, parts: readonly Part[]): Promise<boolean> {
    const challenge = headers.get(POW_HEADERS.challenge) ?? "";
    const asked = this.#open.get(challenge);
    // Removed before anything is judged or awaited, so a second report with the same challenge
    // finds nothing, even if both arrive together.
    this.#open.delete(challenge);
    if (!asked || asked.expiresAt < Date.now()) return false;
    const hashes = parts.map(async ({ name, file }) => ({
      name,
      sha256: sha256(await file.bytes()).toString("hex"),
    }));
    // Promise.all keeps the order of the parts, whichever file is read first, so the hash input
    // doesn't depend on timing.
    const content = sha256(contentHashInput(await Promise.all(hashes))).toString("hex");
    const nonce = headers.get(POW_HEADERS.nonce) ?? "";
    return leadingZeroBits(sha256(powInput(challenge, content, nonce))) >= asked.bits;
  }
}

interface Part {
  readonly name: string;
  readonly file: File;
}

/**
 * Parts must come in a fixed order: the report, the chat if the envelope announces one, then the
 * screenshots as listed. A part that is missing, misnamed or too large gives null.
 */
async function readParts(parts: readonly Part[]): Promise<Omit<CollectedReport, "text"> | null> {
  const [first, ...others] = parts;
  if (!first || !isJson(first, "report") || first.file.size > REPORT_LIMITS.reportBytes)
    return null;
  const envelope = ReportEnvelope.safeParse(JSON.parse(await first.file.text())).data;
  if (!envelope) return null;

  let chat: ReportChat | null = null;
  if (envelope.attachments.chat) {
    // Taking the chat out leaves only screenshots in others, so their indexes line up with the
    // envelope's list.
    const part = others.shift();
    if (!part || !isJson(part, "chat") || part.file.size > REPORT_LIMITS.chatBytes) return null;
    chat = ReportChat.safeParse(JSON.parse(await part.file.text())).data ?? null;
    if (!chat) return null;
  }
  const { screenshots } = envelope.attachments;
  const areAnnounced = others.every(({ name, file }, index) => {
    const about = screenshots[index];
    // A file beyond the announced ones has no entry, so about is undefined and the name comparison
    // already fails.
    const isSame = about?.name === name && about.mime === file.type && about.bytes === file.size;
    // The file name follows from part name and type: a part called shot of type image/png must be
    // shot.png.
    return isSame && file.name === `${name}.${file.type.replace("image/", "")}`;
  });
  // The length check catches screenshots that were announced but not sent, since every passes on a
  // shorter or empty list.
  if (!areAnnounced || others.length !== screenshots.length) return null;
  return { envelope, chat, screenshots: others.map(({ file }) => file) };
}

function isJson({ name, file }: Part, expected: string): boolean {
  return name === expected && file.name === `${name}.json` && file.type === "application/json";
}

const sha256 = (content: string | Uint8Array) => createHash("sha256").update(content).digest();

const refusal = (status: number, error: string) => Response.json({ error }, { status });
