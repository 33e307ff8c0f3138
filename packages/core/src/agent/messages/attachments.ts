import { createHash } from "node:crypto";
import type { DocumentPart, Part } from "@velmora/protocol/messages";
import { isRecord } from "@velmora/protocol/rpc/jsonrpc";
import { RunnerErrorCode } from "@velmora/protocol/runner";
import { cutText } from "../../cut-text.ts";
import type { FolderRunner } from "../ports.ts";

/** Where attached files go inside a folder of the person's. */
const ATTACHMENTS_DIR = ".velmora/attachments";
const MAX_NAME_CHARS = 180;
const MAX_TRIES = 50;

export interface AttachmentOptions {
  /** A folder of the chat's own has nothing else at its root, so the files go there. */
  readonly scratch: boolean;
  readonly read: (blob: string) => Promise<Uint8Array>;
  /** A file that can't be placed stays an attachment without a path. */
  readonly onError?: (name: string, error: unknown) => void;
  readonly signal?: AbortSignal;
}

/** Puts the documents of a message into the session's folder, where the agent's tools find them. */
export async function placeAttachments(
  runner: FolderRunner,
  parts: readonly Part[],
  options: AttachmentOptions,
): Promise<Part[]> {
  if (!parts.some(isUnplaced)) return [...parts];
  const files = new NewFiles(runner, options.signal);
  const folder = options.scratch ? "" : `${ATTACHMENTS_DIR}/`;
  if (!options.scratch) await files.write(`${folder}.gitignore`, "*\n", "utf8");

  const placed: Part[] = [];
  for (const part of parts) {
    if (!isUnplaced(part)) {
      placed.push(part);
      continue;
    }
    try {
      const path = await placeFile(files, folder, part.name, await options.read(part.blob));
      placed.push({ ...part, path });
    } catch (error) {
      options.onError?.(part.name, error);
      placed.push(part);
    }
  }
  return placed;
}

export const isUnplaced = (part: Part): part is DocumentPart =>
  part.type === "document" && part.path === undefined;

/** Takes the first name that is free, or under which the same file lies already. */
async function placeFile(
  files: NewFiles,
  folder: string,
  givenName: string,
  bytes: Uint8Array,
): Promise<string> {
  const name = safeName(givenName);
  const content = Buffer.from(bytes).toString("base64");
  const sha256 = createHash("sha256").update(bytes).digest("hex");
  for (let number = 1; number <= MAX_TRIES; number++) {
    const path = folder + numberedName(name, number);
    if (await files.write(path, content, "base64")) return path;
    if (await files.write(path, content, "base64", sha256)) return path;
  }
  throw new Error(`no free name for ${name}`);
}

class NewFiles {
  readonly #runner: FolderRunner;
  readonly #options: { readonly signal?: AbortSignal };

  constructor(runner: FolderRunner, signal: AbortSignal | undefined) {
    this.#runner = runner;
    this.#options = signal ? { signal } : {};
  }

  /** False when something else is there. An empty hash stands for no file. */
  async write(
    path: string,
    content: string,
    encoding: "utf8" | "base64",
    expectSha256 = "",
  ): Promise<boolean> {
    const params = { path, content, encoding, expectSha256, mkdirp: true };
    try {
      await this.#runner.call("fs.write", params, this.#options);
      return true;
    } catch (error) {
      if (isRecord(error) && error.code === RunnerErrorCode.Conflict) return false;
      throw error;
    }
  }
}

/** A name that every file system takes. */
export function safeName(given: string): string {
  const last = given.split(/[/\\]/).at(-1) ?? "";
  const name = cutText(
    last
      .replace(/[\u0000-\u001f<>:"|?*]/g, "_")
      .trim()
      .replace(/[.\s]+$/, ""),
    MAX_NAME_CHARS,
  );
  return /^\.*$/.test(name) ? "attachment" : name;
}

/** "report.pdf", "report (2).pdf", … */
function numberedName(name: string, number: number): string {
  if (number === 1) return name;
  const dot = name.lastIndexOf(".");
  const end = dot > 0 ? dot : name.length;
  return `${name.slice(0, end)} (${number})${name.slice(end)}`;
}
