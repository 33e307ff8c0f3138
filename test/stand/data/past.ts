/*
 * Opens the store by itself, adds as many sessions as asked for, then moves these and the given
 * ones back in time and writes usage. `ages` maps session ids to days.
 */
import { join } from "node:path";
import { SessionRepo } from "@velmora/core/sessions/session-repo";
import { openDatabase } from "@velmora/core/store/open-database";
import { writeUsage } from "./usage.ts";

const DAY = 24 * 60 * 60_000;

/** Writes into the store what nobody can do afterwards: that something happened days ago. */
export async function writePast(
  dataDir: string,
  ages: ReadonlyMap<string, number>,
  { userId, more = 0 }: { readonly userId: string; readonly more?: number | undefined },
): Promise<void> {
  const database = openDatabase(join(dataDir, "velmora.db"));
  try {
    const sessions = new SessionRepo(database);
    // A copy, so the new sessions join it without changing the caller's map.
    const all = new Map(ages);
    for (let number = 1; number <= more; number++) {
      const mode = number % 3 === 0 ? "code" : "chat";
      const { id } = await sessions.create({ userId, mode, title: `Conversation ${number}` });
      // Twentieths of a day: number 1 moves back 72 minutes, number 40 two days.
      all.set(id, number / 20);
    }
    const people = database
      .all<{ id: string }>("SELECT id FROM users ORDER BY created_at")
      .map(({ id }) => id);
    database.transaction(() => {
      writeUsage(database, people);
      for (const [id, days] of all) {
        const before = Math.round(days * DAY);
        const move = "SET created_at = created_at - ?, updated_at = updated_at - ? WHERE id = ?";
        // Subtracting, rather than setting one time, keeps the distances between a session's
        // messages.
        database.run(`UPDATE sessions ${move}`, before, before, id);
        database.run(
          "UPDATE messages SET created_at = created_at - ? WHERE session_id = ?",
          before,
          id,
        );
      }
    });
  } finally {
    database.close();
  }
}
