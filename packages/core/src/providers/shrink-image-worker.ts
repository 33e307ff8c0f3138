/** Shrinks the one image that it is started with. */
import { parentPort, workerData } from "node:worker_threads";
import { shrinkImage } from "./shrink-image.ts";

parentPort?.postMessage(await shrinkImage(workerData));
