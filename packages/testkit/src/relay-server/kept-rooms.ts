import { existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import type { KeptRoom } from "./relay-room.ts";

/** The rooms of a relay in a file, which only its owner may read: it lets hosts in. */
export class KeptRooms {
  readonly #file: string;

  constructor(file: string) {
    this.#file = file;
  }

  read(): readonly KeptRoom[] {
    return existsSync(this.#file) ? JSON.parse(readFileSync(this.#file, "utf8")) : [];
  }

  write(rooms: readonly KeptRoom[]): void {
    const next = `${this.#file}.next`;
    writeFileSync(next, JSON.stringify(rooms), { mode: 0o600 });
    renameSync(next, this.#file);
  }
}
