/*
 * Builds three agent tools that write an image, a video or a sound of the conversation to a file.
 * One factory, `saveTool`, holds the whole run, and the exported constants give it the wording, id
 * prefix, blob lookup, type sniffing and size format for their kind of media. A run goes from the
 * id to a blob, from the blob to its bytes and from the bytes to a type, which the path's
 * extension has to match. The checkpoint and the write through the workspace's runner come last,
 * so these refusals leave the target file as it was.
 */
import { AUDIO_ID_PREFIX, IMAGE_ID_PREFIX, VIDEO_ID_PREFIX } from "@velmora/protocol/images";
import type { Message } from "@velmora/protocol/messages";
import { z } from "zod";
import { sniffAudio } from "../../media/audio/audio-facts.ts";
import { AUDIO_EXTENSIONS, AUDIO_NAMES } from "../../media/audio/audio-types.ts";
import { sniffVideo } from "../../media/video/video-facts.ts";
import { sniffMime } from "../../providers/images/image-header.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import type { Checkpoint } from "../code/file-tools.ts";
import { defineTool } from "../define-tool.ts";
import { imageBlob, soundBlob, videoBlob } from "./media-blobs.ts";

const KB = 1_024;
const MB = 1_024 * KB;

export interface SaveMediaDeps {
  /** The conversation as its model knows it. */
  readonly history: (sessionId: string) => Promise<readonly Message[]>;
  readonly read: (sha256: string) => Promise<Uint8Array>;
  readonly checkpoint?: Checkpoint | undefined;
}

interface SavedMedia {
  readonly tool: string;
  /** The input that holds the id. */
  readonly field: string;
  readonly noun: string;
  readonly article: string;
  readonly idPrefix: string;
  /** Which ones the tool knows, for its description. */
  readonly origin: string;
  /** Follows "isn't a sound id." */
  readonly otherTools: string;
  /**
   * Gives the key that `read` takes, or undefined when the messages hold no such media, which the
   * run answers with a refusal.
   */
  readonly find: (messages: readonly Message[], id: string) => string | undefined;
  /**
   * Undefined means that the bytes aren't of this kind, and the run then stops before it writes.
   */
  readonly typeOf: (bytes: Uint8Array) => FileType | undefined;
  readonly sizeOf: (bytes: number) => string;
}

interface FileType {
  readonly mime: string;
  /** As in "This video is an MP4". */
  readonly name: string;
  /**
   * Lower case and without the dot. The tuple can't be empty, because the refusal suggests its
   * first entry.
   */
  readonly extensions: readonly [string, ...string[]];
}

export const createSaveImageTool = saveTool({
  tool: "SaveImage",
  field: "image",
  noun: "image",
  article: "an",
  idPrefix: IMAGE_ID_PREFIX,
  origin: "from this conversation (generated or attached, by its `img_…` id)",
  otherTools: "",
  find: imageBlob,
  typeOf: (bytes) => {
    const mime = sniffMime(bytes);
    if (!mime) return undefined;
    // `image/png` becomes `png` and is called "a PNG". JPEG is the one format here with two
    // extensions, with `jpg` first so that the refusal suggests it.
    const format = mime.slice("image/".length);
    const name = `a ${format.toUpperCase()}`;
    return { mime, name, extensions: format === "jpeg" ? ["jpg", "jpeg"] : [format] };
  },
  // Rounds up, so 1,025 bytes read as 2 KB.
  sizeOf: (bytes) => `${Math.ceil(bytes / KB)} KB`,
});

export const createSaveVideoTool = saveTool({
  tool: "SaveVideo",
  field: "video",
  noun: "video",
  article: "a",
  idPrefix: VIDEO_ID_PREFIX,
  origin: "made in this conversation (by its `vid_…` id)",
  otherTools: " For a picture, use SaveImage.",
  find: videoBlob,
  typeOf: (bytes) => {
    const mime = sniffVideo(bytes);
    if (mime === "video/mp4") return { mime, name: "an MP4", extensions: ["mp4", "m4v"] };
    // Passes undefined on for unknown bytes. Whatever `sniffVideo` names besides MP4 is taken for
    // WebM, so another type would need a branch of its own above.
    return mime && { mime, name: "a WebM", extensions: ["webm"] };
  },
  sizeOf: megabytes,
});

export const createSaveAudioTool = saveTool({
  tool: "SaveAudio",
  field: "audio",
  noun: "sound",
  article: "a",
  idPrefix: AUDIO_ID_PREFIX,
  origin: "made in this conversation (by its `aud_…` id)",
  otherTools: " For a picture use SaveImage, for a video SaveVideo.",
  find: soundBlob,
  typeOf: (bytes) => {
    const mime = sniffAudio(bytes);
    return mime && { mime, name: `${AUDIO_NAMES[mime]} file`, extensions: AUDIO_EXTENSIONS[mime] };
  },
  // Below 1 MB it rounds to whole KB but shows at least 1: 200 bytes read as "1 KB", while
  // 1,572,864 bytes read as "1.5 MB".
  sizeOf: (bytes) => (bytes >= MB ? megabytes(bytes) : `${Math.max(1, Math.round(bytes / KB))} KB`),
});

function megabytes(bytes: number): string {
  return `${(bytes / MB).toFixed(1)} MB`;
}

function saveTool(media: SavedMedia) {
  const { field, noun, article, idPrefix } = media;
  const exampleId = `${idPrefix}ab12cd34`;
  // The key of the first input differs by tool, so `run` has to take it out by the same computed
  // name.
  const input = z.object({
    [field]: z.string().describe(`The ${noun} id, like ${exampleId}.`),
    file_path: z.string().describe("Where to save it."),
  });

  return (
    { runner }: Pick<Workspace, "runner">,
    { history, read, checkpoint }: SaveMediaDeps,
  ): AgentTool =>
    defineTool({
      name: media.tool,
      description: `Saves ${article} ${noun} ${media.origin} as a file in the folder. Missing parent folders are created. The file type comes from the ${noun}, so the extension must match it.`,
      input,
      compactExample: { [field]: exampleId, file_path: "<path>" },
      readOnly: false,
      run: async ({ [field]: id = "", file_path: path = "" }, context) => {
        // Comes before the history is loaded: an id of another kind is refused at once, with a
        // hint at the tool that fits.
        if (!id.startsWith(idPrefix)) {
          return textOutput(`"${id}" isn't ${article} ${noun} id.${media.otherTools}`, true);
        }
        const blob = media.find(await history(context.sessionId), id);
        if (!blob) return textOutput(`There's no ${noun} ${id} in this conversation.`, true);
        const bytes = await read(blob);
        const type = media.typeOf(bytes);
        if (!type) return textOutput(`${id} isn't ${article} ${noun}.`, true);
        const { mime, name, extensions } = type;
        // Compares what follows the last dot, in lower case, so `cat.PNG` passes for a PNG.
        // Without a dot `lastIndexOf` gives -1 and the whole path is compared, so `out/cat` is
        // refused.
        if (!extensions.includes(path.slice(path.lastIndexOf(".") + 1).toLowerCase())) {
          return textOutput(
            `This ${noun} is ${name}: save it with a .${extensions[0]} name, or convert it afterwards.`,
            true,
          );
        }

        // Awaited before the write, while a file at that path still has its old content. If it
        // throws, nothing is written.
        await checkpoint?.(context, path);
        // A view on the same memory, without a copy. The offset and length matter because `bytes`
        // may be a window on a larger buffer, whose other bytes would otherwise be encoded too.
        const content = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
        const { created } = await runner.call(
          "fs.write",
          { path, content: content.toString("base64"), encoding: "base64", mkdirp: true },
          { signal: context.signal },
        );
        const done = created ? "Saved" : "Replaced";
        return {
          ...textOutput(`${done} ${path} (${media.sizeOf(bytes.length)}).`),
          saved: { blob, mime },
        };
      },
    });
}
