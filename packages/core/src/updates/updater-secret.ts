import { randomBytes, randomUUID } from "node:crypto";
import { link, mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { codeOf } from "../code-of.ts";

/** What a server shows its updater: both read it from a volume that they share. */
export class UpdaterSecret {
  readonly #file: string;
  #reading: Promise<string> | undefined;

  constructor(file: string) {
    this.#file = file;
  }

  /** A failure isn't remembered: the volume may be mounted later. */
  read(): Promise<string> {
    this.#reading ??= this.#read().catch((error) => {
      this.#reading = undefined;
      throw error;
    });
    return this.#reading;
  }

  async #read(): Promise<string> {
    try {
      return await this.#stored();
    } catch (error) {
      if (codeOf(error) !== "ENOENT") throw error;
    }
    await this.#make();
    return this.#stored();
  }

  /** Appears whole, and never replaces the one that another process made meanwhile. */
  async #make(): Promise<void> {
    await mkdir(dirname(this.#file), { recursive: true });
    const draft = `${this.#file}.${randomUUID()}`;
    try {
      await writeFile(draft, `${randomBytes(32).toString("base64url")}\n`, { mode: 0o600 });
      await link(draft, this.#file);
    } catch (error) {
      if (codeOf(error) !== "EEXIST") throw error;
    } finally {
      await rm(draft, { force: true });
    }
  }

  async #stored(): Promise<string> {
    const secret = (await readFile(this.#file, "utf8")).trim();
    // A request that refuses it as a header would tell it in its message.
    if (!/^[\x21-\x7e]+$/.test(secret)) throw new Error("its secret file holds no secret");
    return secret;
  }
}
