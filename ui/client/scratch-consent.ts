import { applyLendingChange } from "./apply-lending-change.ts";
import { desktopBridge } from "./platform.ts";
import { createQuestionQueue } from "./question-queue.ts";

/** "Make folders on this computer?", shown by the `ScratchFolderConsent`. */
export const scratchQuestions = createQuestionQueue<null, boolean>();

/** Whether sessions without a folder may get a new one on this computer. */
export async function ensureScratchConsent(): Promise<boolean> {
  const lending = await desktopBridge?.lending?.get();
  if (!lending || lending.scratch) return true;
  if (!(await scratchQuestions.ask(null))) return false;
  await applyLendingChange({ kind: "scratch", allowed: true });
  return true;
}
