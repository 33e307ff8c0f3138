import { execFile } from "node:child_process";
import { closeSync, constants, openSync } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { promisify } from "node:util";

export interface OutputPipe {
  readonly reader: Readable;
  /** The file descriptor to hand to a program. */
  readonly writer: number;
  /** Gives up our own hold on the writing end, once the program has it. */
  handedOver(): void;
}

/**
 * A pipe for both outputs of a command, in the order of its writes. What Node.js makes itself is a
 * socket, and a command such as `echo oops > /dev/stderr` can't open that.
 */
export async function openOutputPipe(): Promise<OutputPipe> {
  const folder = await mkdtemp(join(tmpdir(), "velmora-"));
  const path = join(folder, "output");
  try {
    await promisify(execFile)("mkfifo", ["-m", "600", path]);
    // The reading end comes first and doesn't wait: each end otherwise waits for the other.
    const reader = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK);
    const writer = openSync(path, constants.O_WRONLY);
    return {
      reader: new Socket({ fd: reader, readable: true, writable: false }),
      writer,
      handedOver: () => closeSync(writer),
    };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
