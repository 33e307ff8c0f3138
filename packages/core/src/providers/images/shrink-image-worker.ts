/** Shrinks one image for each message. */
import { parentPort } from "node:worker_threads";
import { shrinkImage } from "./shrink-image.ts";

parentPort?.on("message", async (order) => parentPort?.postMessage(await shrinkImage(order)));
