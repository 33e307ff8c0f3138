import { rpcClient } from "../../../client/rpc-client.ts";
import { uploadFile } from "../../../client/upload-file.ts";

const mime = "image/png";

/**
 * Asks the agent of a conversation to change the white part of a mask in one of its pictures. One that is
 * at work reads it afterwards.
 */
export async function queueAreaEdit(
  sessionId: string,
  image: { readonly blob: string; readonly mime: string },
  instruction: string,
  mask: Blob,
): Promise<void> {
  const file = new File([mask], "area-mask.png", { type: mime });
  const { blob } = await uploadFile(file, mime, sessionId);
  const notice = {
    kind: "area",
    image: { blob: image.blob, mime: image.mime },
    mask: { blob, mime },
  } as const;
  await rpcClient.call("chat.queue", {
    sessionId,
    parts: [
      { type: "context", text: "", notice },
      { type: "text", text: instruction },
    ],
  });
}
