/*
 * Compares one file's texts off the main thread and posts the diff back.
 */
import { parentPort, workerData } from "node:worker_threads";
import { unifiedDiff } from "../line-diff.ts";

const { path, before, after } = workerData;
parentPort?.postMessage(unifiedDiff(path, before, after));
