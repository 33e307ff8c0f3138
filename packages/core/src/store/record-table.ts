import type { Database, SqlValue } from "./database.ts";

/**
 * How a field is kept: as its value; as compact JSON text (null stays NULL); as a value that the
 * record only has when it isn't empty; or as one that only the database itself reads.
 */
type Kind = "value" | "json" | "optional" | "write-only";

export type Fields<Row> = { readonly [Field in keyof Row]-?: Kind };

/**
 * Reads and writes a table's rows as records: the column `user_id` is the field `userId`, and JSON
 * columns are the values that they hold.
 */
export class RecordTable<Row extends { readonly id: string }> {
  readonly #database: Database;
  readonly #name: string;
  readonly #fields: readonly (readonly [field: string, kind: Kind])[];
  readonly #read: readonly (readonly [field: string, kind: Kind])[];
  readonly #select: string;

  constructor(database: Database, name: string, fields: Fields<Row>) {
    this.#database = database;
    this.#name = name;
    this.#fields = Object.entries<Kind>(fields);
    this.#read = this.#fields.filter(([, kind]) => kind !== "write-only");
    const columns = this.#read.map(([field]) => `${name}.${columnOf(field)} AS ${field}`);
    this.#select = `SELECT ${columns.join(", ")} FROM ${name}`;
  }

  get(id: string): Row | undefined {
    return this.all("WHERE id = ?", id)[0];
  }

  /** The rows that `rest`, the query after the table's name, leaves. */
  all(rest: string, ...values: readonly SqlValue[]): Row[] {
    return this.#database
      .all<Record<string, unknown>>(`${this.#select} ${rest}`, ...values)
      .map((stored) => this.#record(stored));
  }

  /** A field that is left out gets its column's default. */
  insert(row: Partial<Row>): void {
    const written = this.#written(row);
    const columns = written.map(({ column }) => column).join(", ");
    const places = written.map(() => "?").join(", ");
    const values = written.map(({ value }) => value);
    this.#database.run(`INSERT INTO ${this.#name} (${columns}) VALUES (${places})`, ...values);
  }

  /** Writes only the fields that the patch has. */
  update(id: string, patch: Partial<Row>): void {
    const written = this.#written(patch);
    if (written.length === 0) return;
    const columns = written.map(({ column }) => `${column} = ?`).join(", ");
    const values = written.map(({ value }) => value);
    this.#database.run(`UPDATE ${this.#name} SET ${columns} WHERE id = ?`, ...values, id);
  }

  #record(stored: Record<string, unknown>): Row {
    const record: Record<string, unknown> = {};
    for (const [field, kind] of this.#read) {
      const value = stored[field];
      if (kind === "json") record[field] = typeof value === "string" ? JSON.parse(value) : null;
      else if (kind === "value" || value) record[field] = value;
    }
    return record as Row;
  }

  #written(row: Partial<Row>): { column: string; value: SqlValue }[] {
    const given = row as Record<string, unknown>;
    return this.#fields
      .filter(([field]) => given[field] !== undefined)
      .map(([field, kind]) => {
        const value = given[field];
        const text = kind === "json" && value !== null ? JSON.stringify(value) : value;
        return { column: columnOf(field), value: text as SqlValue };
      });
  }
}

const columnOf = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
