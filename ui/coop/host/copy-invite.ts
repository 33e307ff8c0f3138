/*
 * Copies an invite's URL and throws if that fails, so callers skip their success message.
 */
import { copyText } from "../../client/copy-text.ts";

export async function copyInvite({ url }: { readonly url: string }): Promise<void> {
  if (!(await copyText(url))) throw new Error("This browser doesn’t let the link be copied.");
}
