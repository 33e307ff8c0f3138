import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

/** A repository may hold so much. */
const MAX_UNPACKED_BYTES = 100 * 1024 * 1024;

/** Links and devices could lead out of the folder. */
const TYPES: ReadonlySet<string> = new Set(["File", "OldFile", "ContiguousFile", "Directory"]);

/**
 * Unpacks a compressed archive as it comes in, without the folder that holds everything in it.
 * Tells whether all of it was small enough to be written.
 */
export async function unpack(
  archive: ReadableStream<Uint8Array>,
  folder: string,
): Promise<boolean> {
  // Loaded only now: hardly any start of the backend needs it.
  const { extract } = await import("tar");
  let bytes = 0;
  const unpacking = extract({
    cwd: folder,
    strip: 1,
    // A download that breaks off leaves no writes that would bring back its folder.
    sync: true,
    // The archive's own numbers mean other people here.
    preserveOwner: false,
    // It would go on without the file, or for ever.
    onwarn: (code, message) => {
      if (code === "TAR_ENTRY_ERROR") unpacking.emit("error", new Error(String(message)));
    },
    filter: (_path, entry) => {
      if (!("type" in entry) || !TYPES.has(entry.type)) return false;
      bytes += entry.size;
      return bytes <= MAX_UNPACKED_BYTES;
    },
  });
  // A broken archive fails more than once, and only the first time `pipeline` listens.
  unpacking.on("error", () => {});
  try {
    await pipeline(Readable.fromWeb(archive), unpacking);
  } catch (error) {
    // Too much of the same also breaks it off.
    if (bytes <= MAX_UNPACKED_BYTES) throw error;
  }
  return bytes <= MAX_UNPACKED_BYTES;
}
