import { mkdirSync } from "node:fs";
import { dirname } from "node:path";
import { DatabaseSync, type SQLInputValue, type StatementSync } from "node:sqlite";
import { type Reading, ReadingThreads } from "./reading-threads.ts";

export type SqlValue = SQLInputValue;

/** The most prepared statements kept ready; callers that put values into their SQL would pass it. */
const STATEMENTS_KEPT = 2_000;

/**
 * The backend's one SQLite connection. Every call is synchronous, so what happens between two
 * `await`s is one step that nothing else can interrupt; `transaction` also makes it one for a crash.
 *
 * Values are bound, never written into the SQL. Numbers bind as REAL, so the constant of an integer
 * division has to stand in the SQL itself.
 */
export class Database {
  readonly #connection: DatabaseSync;
  readonly #statements = new Map<string, StatementSync>();
  readonly #threads: ReadingThreads | null;

  constructor(path: string) {
    if (path !== ":memory:") mkdirSync(dirname(path), { recursive: true });
    this.#connection = new DatabaseSync(path);
    // Nobody else sees a database in memory.
    this.#threads = path === ":memory:" ? null : new ReadingThreads(path);
  }

  all<Row>(sql: string, ...values: readonly SqlValue[]): Row[] {
    return this.#statement(sql).all(...values) as Row[];
  }

  get<Row>(sql: string, ...values: readonly SqlValue[]): Row | undefined {
    return this.#statement(sql).get(...values) as Row | undefined;
  }

  /** Runs a statement and tells how many rows it changed. */
  run(sql: string, ...values: readonly SqlValue[]): number {
    return Number(this.#statement(sql).run(...values).changes);
  }

  /** Runs statements that take no values, as one batch. */
  exec(sql: string): void {
    this.#connection.exec(sql);
  }

  /**
   * Reads on another thread, one reading at a time for each person. `module` is the address of the
   * file that exports the reading.
   */
  async readApart<Input, Result>(
    person: string,
    module: string,
    reading: Reading<Input, Result>,
    input: Input,
  ): Promise<Result> {
    if (!this.#threads) return reading(this, input);
    const { name } = reading;
    return (await this.#threads.run(person, { module, name, input })) as Result;
  }

  /**
   * Commits what `work` writes when it returns, and undoes all of it when it throws. `work` must be
   * synchronous; a transaction within one joins it.
   */
  transaction<Result>(work: () => Result): Result {
    if (this.#connection.isTransaction) return work();
    this.#connection.exec("BEGIN IMMEDIATE");
    try {
      const result = work();
      this.#connection.exec("COMMIT");
      return result;
    } catch (error) {
      // SQLite has ended the transaction itself after some failures, such as a full disk.
      if (this.#connection.isTransaction) this.#connection.exec("ROLLBACK");
      throw error;
    }
  }

  close(): void {
    this.#threads?.close();
    this.#statements.clear();
    this.#connection.close();
  }

  #statement(sql: string): StatementSync {
    const known = this.#statements.get(sql);
    if (known) return known;
    if (this.#statements.size >= STATEMENTS_KEPT) this.#statements.clear();
    const statement = this.#connection.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}
