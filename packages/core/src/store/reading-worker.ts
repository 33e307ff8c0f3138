/*
 * Runs on a worker thread with its own connection to the database whose path comes in
 * `workerData`. For each message it imports the named module, calls the named export and posts
 * back either the result or the error's text.
 */
import { parentPort, workerData } from "node:worker_threads";
import { messageOf } from "../message-of.ts";
import { Database } from "./database.ts";
import type { ReadingAnswer, ReadingRequest } from "./reading-threads.ts";

const database = new Database(workerData as string);
// With `query_only` on, SQLite refuses statements that would change the database, so a reading
// that tries to write ends in an error answer.
database.exec("PRAGMA busy_timeout = 5000; PRAGMA query_only = ON;");

parentPort?.on("message", async (request: ReadingRequest) => {
  parentPort?.postMessage(await answer(request));
});

async function answer({ module, name, input }: ReadingRequest): Promise<ReadingAnswer> {
  try {
    const { [name]: reading } = await import(module);
    // The reading is called without being awaited, so it has to be synchronous: a promise can't be
    // cloned into a message.
    return { result: reading(database, input) };
  } catch (error) {
    return { error: messageOf(error) };
  }
}
