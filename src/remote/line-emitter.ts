import type { ChannelExit, LineChannel } from "@velmora/core/workspaces/line-channel";

export interface LineEmitter<Line> extends LineChannel {
  /** Sends a record as one line. What comes before anybody listens waits. */
  emit(line: Line): void;
  end(): void;
}

/** A channel whose lines this process makes itself. */
export function lineChannel<Line>(
  kill: () => void,
  send: (line: string) => void = () => {},
): LineEmitter<Line> {
  const closed = Promise.withResolvers<ChannelExit>();
  const early: string[] = [];
  let onLine = (line: string): void => void early.push(line);
  const end = () => closed.resolve({ code: null, signal: null });
  return {
    send,
    onLine: (handler) => {
      onLine = handler;
      for (const line of early.splice(0)) handler(line);
    },
    closed: closed.promise,
    kill: () => {
      kill();
      end();
    },
    emit: (line) => onLine(JSON.stringify(line)),
    end,
  };
}
