import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Who is signed in stands in the configuration folder, so every folder has its own person. */
export class SignInFile {
  readonly #dir: string;
  readonly #atFirst: boolean;

  constructor(dir: string, atFirst: boolean) {
    this.#dir = dir;
    this.#atFirst = atFirst;
  }

  get signedIn(): boolean {
    try {
      return readFileSync(this.#path, "utf8") === "in";
    } catch {
      return this.#atFirst;
    }
  }

  set signedIn(value: boolean) {
    mkdirSync(this.#dir, { recursive: true });
    writeFileSync(this.#path, value ? "in" : "out");
  }

  get #path(): string {
    return join(this.#dir, ".scripted-sign-in");
  }
}
