/*
 * Stores a map of named entries as one JSON file and checks each entry against a schema when
 * reading. Nothing is cached between calls, so a change means reading the map, altering it and
 * writing it back whole.
 */
import type { z } from "zod";
import type { NodeWorkspaceFs } from "../../fs/local-files.ts";
import { parseJson, rec } from "../../loose-values.ts";

export type RecordFiles = Pick<NodeWorkspaceFs, "read" | "write">;

/**
 * A file that tells, by name, what was installed: `{"version": 1, "<member>": {…}}`. What can't be
 * read counts as not installed.
 */
export class InstallRecord<Entry> {
  readonly #files: RecordFiles;
  readonly #path: string;
  readonly #member: string;
  readonly #schema: z.ZodType<Entry>;

  constructor(files: RecordFiles, path: string, member: string, schema: z.ZodType<Entry>) {
    this.#files = files;
    this.#path = path;
    this.#member = member;
    this.#schema = schema;
  }

  async read(): Promise<Map<string, Entry>> {
    const text = await this.#files.read(this.#path).catch(() => null);
    const entries = Object.entries(rec(rec(parseJson(text ?? ""))[this.#member]));
    return new Map(
      entries.flatMap(([name, value]) => {
        // One entry that doesn't fit is left out without losing the others; writing the returned
        // map back then drops it from the file too.
        const { success, data } = this.#schema.safeParse(value);
        return success ? [[name, data] as const] : [];
      }),
    );
  }

  /**
   * Replaces the whole document, so entries missing from the map are gone afterwards.
   */
  async write(entries: ReadonlyMap<string, Entry>): Promise<void> {
    const document = { version: 1, [this.#member]: Object.fromEntries(entries) };
    await this.#files.write(this.#path, `${JSON.stringify(document, null, 2)}\n`);
  }
}
