import { randomBytes, randomUUID } from "node:crypto";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { codeOf } from "@velmora/core/code-of";
import { APP } from "@velmora/protocol/app";
import type { RunProgram } from "./run-program.ts";

const KEY_BYTES = 32;
/** The person may have to unlock the keyring first. */
const MOST_MS = 120_000;
/** What the key's file holds when the key itself is in the keyring. */
const IN_KEYRING = /^keyring ([\da-f-]{36})\n$/;

/**
 * The key that protects this person's secrets. A new one goes into the desktop's keyring, or into the
 * file where there is no keyring. A key that can't be read is never replaced: every secret that it
 * protects would be lost.
 */
export async function secretKey(
  file: string,
  run: RunProgram,
  platform: string = process.platform,
): Promise<Buffer> {
  const content = await readFile(file).catch((error: unknown) => {
    if (codeOf(error) !== "ENOENT") throw error;
    return null;
  });
  if (content === null) {
    await create(file, run, platform);
    return await secretKey(file, run, platform);
  }
  if (content.length === KEY_BYTES) return content;
  const [, name] = IN_KEYRING.exec(content.toString()) ?? [];
  if (name === undefined) throw new Error(`${file} holds no key.`);
  const key = await fromKeyring(name, run);
  if (!key) {
    throw new Error(
      `The key to your saved secrets is in this computer’s keyring, which doesn’t give it out. Unlock the keyring, then try again.`,
    );
  }
  return key;
}

async function create(file: string, run: RunProgram, platform: string): Promise<void> {
  const key = randomBytes(KEY_BYTES);
  const name = randomUUID();
  const isKept = platform === "linux" && (await keepInKeyring(name, key, run));
  await mkdir(dirname(file), { recursive: true });
  try {
    // Fails when another process has just written it; that key counts then.
    await writeFile(file, isKept ? `keyring ${name}\n` : key, { mode: 0o600, flag: "wx" });
  } catch (error) {
    if (codeOf(error) !== "EEXIST") throw error;
  }
}

async function keepInKeyring(name: string, key: Buffer, run: RunProgram): Promise<boolean> {
  const args = ["store", `--label=${APP.name}`, "application", APP.id, "key", name];
  await secretTool(run, args, key.toString("base64"));
  return (await fromKeyring(name, run))?.equals(key) === true;
}

async function fromKeyring(name: string, run: RunProgram): Promise<Buffer | null> {
  const found = await secretTool(run, ["lookup", "application", APP.id, "key", name]);
  const key = Buffer.from(found, "base64");
  return key.length === KEY_BYTES ? key : null;
}

/** What it puts out; nothing when there is no such program, or no keyring. */
async function secretTool(run: RunProgram, args: readonly string[], input = ""): Promise<string> {
  // With a display it would start a message bus of its own, on which no keyring is.
  const { DISPLAY: _, ...env } = process.env;
  try {
    return (await run("secret-tool", args, { env, input, timeoutMs: MOST_MS })).stdout;
  } catch {
    return "";
  }
}
