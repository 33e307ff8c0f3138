import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import type { AppWindow } from "../runtime/app-window.ts";

const LONGEST_READ_MS = 30_000;

interface PendingRead {
  readonly window: AppWindow;
  readonly settle: (bytes: Buffer | null) => void;
}

/** Reads files of workspaces through the windows, which alone may ask the backend for them. */
export class FileReads {
  readonly #clock: Pick<Clock, "sleep">;
  readonly #pending = new Map<number, PendingRead>();
  #lastId = 0;

  constructor(clock: Pick<Clock, "sleep">) {
    this.#clock = clock;
  }

  /** Null when the window can't read it, or doesn't answer. */
  read(window: AppWindow, workspaceId: string, path: string): Promise<Buffer | null> {
    if (window.isClosed) return Promise.resolve(null);
    const id = ++this.#lastId;
    const { promise, resolve } = Promise.withResolvers<Buffer | null>();
    const stopWaiting = after(this.#clock, LONGEST_READ_MS, () => this.answer(window, id, null));
    const settle = (bytes: Buffer | null) => {
      stopWaiting();
      this.#pending.delete(id);
      resolve(bytes);
    };
    this.#pending.set(id, { window, settle });
    window.send("browser:read-file", { id, workspaceId, path });
    return promise;
  }

  /** An answer counts only from the window that was asked. */
  answer(window: AppWindow, id: number, dataBase64: string | null): void {
    const read = this.#pending.get(id);
    if (read?.window !== window) return;
    read.settle(dataBase64 === null ? null : Buffer.from(dataBase64, "base64"));
  }

  /** Nobody answers for it any more. */
  closed(window: AppWindow): void {
    for (const read of [...this.#pending.values()]) {
      if (read.window === window) read.settle(null);
    }
  }
}
