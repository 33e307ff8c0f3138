/*
 * Reads whatever a path leads to and answers in a form that a model can use: numbered lines, an
 * image, the text of a PDF or a folder's entries. The extension decides whether showDocument gets
 * the first try; readText takes the other files and those whose bytes aren't a picture after all.
 * A directory is noticed only by the error from reading it, and then listFolder answers. Each kind
 * of answer has its own limit, and a cut is mentioned in the text.
 */
import { folderEmpty, folderListed, LISTING_CUT } from "@velmora/protocol/tool-texts";
import { z } from "zod";
import { extractText, PDF_MIME } from "../../files/extract-text.ts";
import { extensionOf } from "../../fs/path-ops.ts";
import { imageSize, sniffMime } from "../../providers/images/image-header.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import { fileErrorName } from "../../workspaces/runner-failure.ts";
import type { WorkspaceRunner } from "../../workspaces/workspace.ts";
import {
  type AgentTool,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { FilePath } from "./file-path.ts";
import { clipLine, numberLines, plural, splitLines } from "./text-lines.ts";

const DEFAULT_LINES = 2_000;
const MAX_ENTRIES = 500;
const MAX_READ_CHARS = 100_000;
/** What a line's number, the tab and the line break add to it. */
const LINE_FRAME_CHARS = 8;
/** Models are sent pictures with a longer side reduced. */
const READABLE_SIDE = 2_000;

/**
 * These extensions only decide which way of reading is tried first; the bytes decide whether the
 * file is sent as an image.
 */
const IMAGE_EXTENSIONS: readonly string[] = ["png", "jpg", "jpeg", "gif", "webp"];

const Input = z.object({
  file_path: FilePath,
  offset: z
    .int()
    .min(0)
    .optional()
    .describe("The first line to read, counted from 1. Only for files too long to read at once."),
  limit: z.int().min(1).optional().describe("How many lines to read from there."),
});
type Input = z.infer<typeof Input>;

export function createReadTool(
  runner: Pick<WorkspaceRunner, "call">,
  blobs?: Pick<BlobStore, "put">,
): AgentTool {
  async function readTool(input: Input, signal: AbortSignal): Promise<ToolOutput> {
    const extension = extensionOf(input.file_path);
    if (extension === "pdf" || IMAGE_EXTENSIONS.includes(extension)) {
      const shown = await showDocument(input.file_path, extension === "pdf", signal);
      // Without a result, the file is read a second time, now as text. A small text file named
      // pointer.png is shown this way.
      if (shown) return shown;
    }
    return readText(input, signal);
  }

  /** Undefined for a file that isn't the picture that its name promises. */
  async function showDocument(
    path: string,
    isPdf: boolean,
    signal: AbortSignal,
  ): Promise<ToolOutput | undefined> {
    // Base64 carries the bytes through a text field unharmed; they are decoded again below.
    const file = await runner.call("fs.read", { path, encoding: "base64" }, { signal });
    if (file.truncated) {
      return textOutput(`${path} is too large to read (${file.size} bytes).`, true);
    }
    const bytes = Buffer.from(file.content, "base64");
    // A PDF is recognised by its extension alone and goes to text extraction without a look at its
    // first bytes.
    if (isPdf) return textOutput(await pdfPages(bytes));

    // A provider refuses every request that holds a picture it can't read.
    const mime = sniffMime(bytes);
    if (!mime) return undefined;
    // Without a blob store there is nowhere to put the picture, so the model is told its type
    // instead.
    if (!blobs) {
      return textOutput(`${path} is an image (${mime}); images can't be shown in this session.`);
    }
    // The answer refers to the picture by its hash and doesn't hold the bytes, so they must be
    // stored first.
    const { sha256 } = await blobs.put(bytes, mime);
    return {
      content: [
        { type: "text", text: imageNote(path, mime, bytes) },
        { type: "image", mime, blob: sha256 },
      ],
    };
  }

  async function readText(
    { file_path: path, offset = 1, limit = DEFAULT_LINES }: Input,
    signal: AbortSignal,
  ): Promise<ToolOutput> {
    // The model counts lines from 1 and the runner from 0: offset 2001 is sent as 2000. Offset 0
    // is allowed and means the same as 1.
    const first = Math.max(1, offset);
    const file = await runner.call("fs.read", { path, offset: first - 1, limit }, { signal });
    if (file.binary) {
      const note = "is a binary file. Read shows text files, images and PDFs.";
      return textOutput(`${path} ${note}`, true);
    }
    if (file.size === 0) return textOutput(`${path} exists but is empty.`);

    const lines = withinBudget(splitLines(file.content));
    if (lines.length === 0) {
      const length = plural(file.totalLines, "line");
      return textOutput(`${path} has ${length}; line ${first} is past the end.`);
    }
    const last = first + lines.length - 1;
    const text = numberLines(lines, first);
    // The note is left out only when the answer holds the whole file, so a read from a later line
    // has it even if it reaches the end.
    if (first === 1 && last >= file.totalLines) return textOutput(text);
    return textOutput(
      `${text}\n\n[Showing lines ${first}-${last} of ${file.totalLines}. Use offset and limit to read the rest.]`,
    );
  }

  async function listFolder(path: string, signal: AbortSignal): Promise<ToolOutput> {
    const { entries, truncated } = await runner.call("fs.list", { path }, { signal });
    if (entries.length === 0) return textOutput(folderEmpty(path));
    const shown = entries.slice(0, MAX_ENTRIES);
    const names = shown.map(({ name, type }) => (type === "dir" ? `${name}/` : name));
    const text = `${folderListed(path)}\n${names.join("\n")}`;
    // The list may be cut by the runner or by MAX_ENTRIES, and either one adds the note.
    if (!truncated && shown.length === entries.length) return textOutput(text);
    return textOutput(`${text}\n\n${LISTING_CUT} ${shown.length} entries are listed.]`);
  }

  return defineTool({
    name: "Read",
    description: describeRead,
    input: Input,
    compactExample: { file_path: "<path>" },
    readOnly: true,
    run: async (input, { signal }) => {
      try {
        return await readTool(input, signal);
      } catch (error) {
        // Reading first and listing on this error saves a separate question about what the path
        // is. Other errors, such as a missing file, go up to the caller.
        if (fileErrorName(error) !== "EISDIR") throw error;
        return listFolder(input.file_path, signal);
      }
    },
  });
}

async function pdfPages(bytes: Uint8Array): Promise<string> {
  const { text, truncated } = await extractText(bytes, PDF_MIME, MAX_READ_CHARS);
  return truncated ? `${text}\n\n[The text is cut off after ${MAX_READ_CHARS} characters.]` : text;
}

function imageNote(path: string, mime: string, bytes: Uint8Array): string {
  const size = imageSize(bytes);
  const pixels = size ? `, ${size.width}×${size.height} pixels` : "";
  const note = `Image ${path} (${mime}${pixels}, ${bytes.length} bytes)`;
  // If the size can't be told from the bytes, nothing is said about a reduction. For 4000×3000 the
  // longer side is over 2,000, so the warning is added.
  if (!size || Math.max(size.width, size.height) <= READABLE_SIDE) return note;
  return `${note}. It is larger than a model reads in detail, so it is shown reduced; crop it or take a viewport-sized screenshot to see detail.`;
}

/** The first lines that fit into one answer, but always one. */
function withinBudget(lines: readonly string[]): string[] {
  const shown: string[] = [];
  let chars = 0;
  // Lines are clipped before they are counted, so a very long line uses up only what is shown of
  // it.
  for (const line of lines.map(clipLine)) {
    chars += line.length + LINE_FRAME_CHARS;
    // Lines of 1,500 characters cost 1,508 each: 66 of them make 99,528, and the 67th would make
    // 101,036 and is left out.
    if (chars > MAX_READ_CHARS && shown.length > 0) break;
    shown.push(line);
  }
  return shown;
}

/**
 * The texts write out 2,000 for both the number of lines and their length, so they must follow the
 * limits when those change. Advice about Edit, Bash or Glob depends on whether the model has that
 * tool.
 */
function describeRead({ tier, has }: ToolDescribeContext): string {
  const finders = has("Glob") ? "Glob or Grep" : "Grep";
  if (tier === "compact") {
    return descriptionLines(
      "Reads a file. Each line comes with its number in front.",
      `- Don't guess a path that you haven't seen: find it with ${finders}.`,
      "- Use offset and limit only for long files.",
      has("Edit") && "- Read a file before you edit it.",
    );
  }
  const check = has("Bash") ? " with Bash" : "";
  return descriptionLines(
    "Reads a text file, an image or a PDF. For a directory it lists the entries instead.",
    "- Text comes with a line number and a tab before each line: up to 2,000 lines from the top. Use offset and limit only for long files, or when you know which part you need. Lines longer than 2,000 characters are cut.",
    has("Edit")
      ? "- The number and the tab aren't part of the file: never copy them into Edit."
      : "- The number and the tab aren't part of the file.",
    "- PNG, JPEG, GIF and WebP images are shown to you if you can see images. PDFs come back as text.",
    `- Don't guess a path that you haven't seen: find it with ${finders}. A path that you were given, or that was listed, needs no check${check} first: just read it.`,
    "- Don't read a file again to confirm a write or an edit: a failure would have been reported.",
    "- When you are likely to need several files, read them all in one message.",
  );
}
