/*
 * Runs the three save tools against a temporary workspace and a made-up conversation. Bytes,
 * hashes and short ids all derive from the same four buffers, so a saved file can be traced back
 * to its message. The order of the calls matters: the second save of a photo expects the first to
 * have written it, and the list of checkpoints is compared as a whole.
 */
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Message } from "@velmora/protocol/messages";
import { expect, test } from "vitest";
import { madeMessage } from "../../sessions/made-message.ts";
import { trialWorkspace } from "../../workspaces/trial-workspace.ts";
import { trialCall } from "../trial-call.ts";
import { createSaveAudioTool, createSaveImageTool, createSaveVideoTool } from "./save-tools.ts";

const shaOf = (bytes: Buffer) => createHash("sha256").update(bytes).digest("hex");

/**
 * Latin-1 writes one byte for each character; UTF-8 would turn one such as \x89 into two and spoil
 * the signature. The rest stays zero.
 */
const padded = (start: string, size: number) => {
  const bytes = Buffer.alloc(size);
  bytes.write(start, "latin1");
  return bytes;
};
/**
 * The sizes are chosen for the rounding in the answers: 1,500 bytes are expected as 2 KB, 10 bytes
 * as 1 KB and 524,288 bytes as 0.5 MB.
 */
const PNG = padded("\x89PNG\r\n\x1a\n", 1_500);
const JPEG = padded("\xff\xd8\xff", 10);
const CLIP = padded("\0\0\0\x18ftypisom", 524_288);
const SOUND = padded("\xff\xfb\x90\x00", 300);

test("media of a conversation are saved under a name that fits their type", async () => {
  const workspace = await trialWorkspace();
  const blobs = new Map([PNG, JPEG, CLIP, SOUND].map((bytes) => [shaOf(bytes), bytes]));
  const saved: string[] = [];
  const deps = {
    // `conversation` is declared further down, which works because this function is called only
    // when the test runs, after the module has loaded.
    history: async () => conversation,
    read: async (sha: string) => blobs.get(sha) ?? Buffer.alloc(0),
    // Records each path in the order in which the tools ask for a checkpoint.
    checkpoint: async (_: unknown, path: string) => void saved.push(path),
  };
  const tools = [createSaveImageTool, createSaveVideoTool, createSaveAudioTool].map((create) =>
    create(workspace, deps),
  );
  const save = async (tool: string, field: string, id: string, file_path: string) =>
    (await trialCall(tools, tool, { [field]: id, file_path })).text;
  // A short id is a prefix for the kind and the first eight hex digits of the hash.
  const image = (bytes: Buffer, path: string) =>
    save("SaveImage", "image", `img_${shaOf(bytes).slice(0, 8)}`, path);
  const clip = `vid_${shaOf(CLIP).slice(0, 8)}`;
  const sound = `aud_${shaOf(SOUND).slice(0, 8)}`;

  // The folder `new` doesn't exist yet, and the extension counts whatever its case.
  expect(await image(PNG, "new/photo.PNG")).toBe("Saved new/photo.PNG (2 KB).");
  expect(await readFile(join(workspace.root, "new/photo.PNG"))).toEqual(PNG);
  expect(await image(PNG, "new/photo.PNG")).toBe("Replaced new/photo.PNG (2 KB).");
  expect(await image(JPEG, "cover.jpeg")).toBe("Saved cover.jpeg (1 KB).");
  expect(await save("SaveVideo", "video", clip, "a.mp4")).toBe("Saved a.mp4 (0.5 MB).");
  expect(await save("SaveAudio", "audio", sound, "a.mp3")).toBe("Saved a.mp3 (1 KB).");
  // The replaced photo appears twice: a checkpoint is taken for each save, not for each file.
  expect(saved).toEqual(["new/photo.PNG", "new/photo.PNG", "cover.jpeg", "a.mp4", "a.mp3"]);

  expect(await image(JPEG, "cover.png")).toBe(
    "This image is a JPEG: save it with a .jpg name, or convert it afterwards.",
  );
  // The dot belongs to the folder, so the name has no extension and is refused.
  expect(await image(PNG, "my.folder/photo")).toMatch(/^This image is a PNG: /);
  expect(await save("SaveAudio", "audio", sound, "a.wav")).toMatch(/^This sound is an MP3 file: /);
  // The id does exist in the conversation, but as a video; its kind is told from the prefix.
  expect(await save("SaveImage", "image", clip, "a.png")).toBe(`"${clip}" isn't an image id.`);
  expect(await save("SaveImage", "image", "img_00000000", "a.png")).toBe(
    "There's no image img_00000000 in this conversation.",
  );
  // Still five, so none of the refused saves has asked for a checkpoint.
  expect(saved).toHaveLength(5);
});

/**
 * `blob` holds the full hash, the key under which the test's map keeps the bytes.
 */
const generated = (kind: "video" | "audio", bytes: Buffer) => ({
  ...{ id: "", blob: shaOf(bytes), mime: "", width: 0, height: 0, prompt: "", ref: "" },
  ...{ modelName: "", kind },
});

/**
 * One picture is attached by the user and the other lies inside a tool result, so both places are
 * searched; video and sound are listed as generated.
 */
const conversation: Message[] = [
  madeMessage("user", [{ type: "image", mime: "image/png", blob: shaOf(PNG) }]),
  madeMessage("tool", [
    {
      type: "tool_result",
      callId: "call",
      content: [{ type: "image", mime: "image/jpeg", blob: shaOf(JPEG) }],
      generated: [generated("video", CLIP), generated("audio", SOUND)],
    },
  ]),
];
