import { messageOf } from "../message-of.ts";
import { databaseFailure } from "./damaged-database.ts";
import { Database } from "./database.ts";
import { type Migration, migrations } from "./migrations.ts";

/** Opens the backend's database, with every table as it is today; creates it when it is missing. */
export function openDatabase(path: string): Database {
  const database = new Database(path);
  try {
    database.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA foreign_keys = ON;
      PRAGMA busy_timeout = 5000;
      PRAGMA synchronous = NORMAL;
    `);
    migrate(database);
    return database;
  } catch (error) {
    database.close();
    throw databaseFailure(path, error);
  }
}

/** Applies the migrations that the database hasn't had yet, each whole or not at all. */
export function migrate(database: Database, list: readonly Migration[] = migrations): void {
  database.exec(
    "CREATE TABLE IF NOT EXISTS _migrations (name TEXT PRIMARY KEY, applied_at INTEGER NOT NULL)",
  );
  const rows = database.all<{ name: string }>("SELECT name FROM _migrations");
  const applied = new Set(rows.map((row) => row.name));
  for (const migration of list) {
    if (!applied.has(migration.name)) apply(database, migration);
  }
}

function apply(database: Database, { name, statements }: Migration): void {
  try {
    database.transaction(() => {
      for (const statement of statements) database.exec(statement);
      database.run("INSERT INTO _migrations (name, applied_at) VALUES (?, ?)", name, Date.now());
    });
  } catch (error) {
    const reason = messageOf(error);
    throw new Error(`Migration ${name} failed: ${reason}`, { cause: error });
  }
}
