/*
 * Compares two texts in a worker thread and posts the rows back.
 */
import { parentPort, workerData } from "node:worker_threads";
import { changeRows } from "./change-rows.ts";

const { before, after } = workerData;
parentPort?.postMessage(changeRows(before, after));
