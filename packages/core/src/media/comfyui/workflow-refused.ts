/** A workflow that can't be used here, with a sentence for whoever brought it. */
export class WorkflowRefused extends Error {
  override readonly name = "WorkflowRefused";
}

const SAVE_API = "In ComfyUI, turn on Dev mode in its settings if you need to, and use Save (API).";

/** For workflows that the server itself could write in a form that is certain. */
export const betterAsApi = (reason: string) => new WorkflowRefused(`${reason} ${SAVE_API}`);
