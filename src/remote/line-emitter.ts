import type { ChannelExit, LineChannel } from "@velmora/core/workspaces/line-channel";

export interface LineEmitter<Line> extends LineChannel {
  /**
   * Sends a record as one line. What comes before anybody listens waits. Settles when there is room
   * for more.
   */
  emit(line: Line): Promise<void>;
  end(): void;
}

/** A channel whose lines this process makes itself. */
export function lineChannel<Line>(
  kill: () => void,
  send: (line: string) => void = () => {},
): LineEmitter<Line> {
  const closed = Promise.withResolvers<ChannelExit>();
  const early: string[] = [];
  const isHeard = Promise.withResolvers<void>();
  let onLine = (line: string): unknown => {
    early.push(line);
    return isHeard.promise;
  };
  const end = () => {
    isHeard.resolve();
    closed.resolve({ code: null, signal: null });
  };
  return {
    send,
    onLine: (handler) => {
      onLine = handler;
      for (const line of early.splice(0)) handler(line);
      isHeard.resolve();
    },
    closed: closed.promise,
    kill: () => {
      kill();
      end();
    },
    emit: async (line) => {
      await onLine(JSON.stringify(line));
    },
    end,
  };
}
