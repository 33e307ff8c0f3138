/** The program that serves a folder: `velmora-runner --stdio --root FOLDER…`. */
import { readFileSync } from "node:fs";
import { parseArgs } from "node:util";
import { parentPort } from "node:worker_threads";
import { serveJobs } from "./jobs.ts";
import { Runner } from "./runner.ts";
import { WorkerPool } from "./worker-pool.ts";

/** This file is also what the workers run. It is read now, as an update may replace it. */
const ownSource = () => readFileSync(process.argv[1] ?? "", "utf8").replace(/^#!.*/, "");

function serveClient(): void {
  const { values } = parseArgs({
    options: { stdio: { type: "boolean" }, root: { type: "string", multiple: true } },
  });
  if (!values.stdio || !values.root) {
    console.error("Usage: velmora-runner --stdio --root FOLDER [--root FOLDER]…");
    process.exit(2);
  }
  const source = ownSource();
  const runner = new Runner({
    roots: values.root,
    env: process.env,
    nodePath: process.execPath,
    output: process.stdout,
    workers: new WorkerPool(source),
    searchers: new WorkerPool(source),
    exit: () => process.exit(0),
  });
  runner.serve(process.stdin);
  for (const signal of ["SIGHUP", "SIGINT", "SIGTERM"]) process.on(signal, () => runner.end());
}

if (parentPort) serveJobs(parentPort);
else serveClient();
