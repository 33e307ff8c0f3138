import { parentPort, workerData } from "node:worker_threads";
import { MaskError } from "./mask-error.ts";
import { workOnMask } from "./mask-work.ts";

// An error's class doesn't come through, and who drew the mask has to read this one.
const answer = await workOnMask(workerData).catch((error: unknown) => {
  if (error instanceof MaskError) return error.message;
  throw error;
});
parentPort?.postMessage(answer);
