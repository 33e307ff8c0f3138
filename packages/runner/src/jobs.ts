/*
 * Takes tasks from a message port, looks each one's job up by name and posts one answer back. A
 * job runs to its end before the next message is handled, so answers leave in the order in which
 * the tasks came.
 */
import type { MessagePort } from "node:worker_threads";
import type { RpcErrorBody } from "@velmora/protocol/rpc/jsonrpc";
import { errorBody } from "./errors.ts";
import { listFolder } from "./files/list-folder.ts";
import { hashFile, readFile } from "./files/read-file.ts";
import { filesToSearch } from "./search/files-to-search.ts";
import { findFiles } from "./search/find-files.ts";
import { grep } from "./search/grep.ts";

/** What workers do: plain functions that wait for the disk instead of yielding. */
const jobs = { filesToSearch, findFiles, grep, hashFile, listFolder, readFile };

/**
 * The three types follow the table, so a new job needs only its entry there.
 */
export type JobName = keyof typeof jobs;
export type JobInput<Name extends JobName> = Parameters<(typeof jobs)[Name]>[0];
export type JobOutput<Name extends JobName> = ReturnType<(typeof jobs)[Name]>;

export interface JobAnswer {
  readonly result?: unknown;
  readonly error?: RpcErrorBody;
}

/** Answers the pool's tasks, one at a time. */
export function serveJobs(port: MessagePort): void {
  port.on("message", ({ name, input }: { name: JobName; input: never }) => {
    port.postMessage(answer(jobs[name], input));
  });
}

/**
 * An error that escaped the message handler would leave the task without an answer, so it is sent
 * as data instead.
 */
function answer(job: (input: never) => unknown, input: never): JobAnswer {
  try {
    return { result: job(input) };
  } catch (error) {
    return { error: errorBody(error) };
  }
}
