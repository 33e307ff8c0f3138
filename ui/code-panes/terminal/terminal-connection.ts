/*
 * Ties one shell on the server to a screen. Listeners are registered first and the shell is opened
 * after them, so output that outruns the reply is held and replayed once the id is known. From
 * then on data events go to the screen and input goes back by id. After a reconnect the shell is
 * attached again from the count of characters already received. A null id means that there is no
 * shell to talk to: not yet, or no longer.
 */
import { describeError } from "../../client/describe-error.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { getTransport } from "../../client/transport/get-transport.ts";

/** After this long without output, the folder's files are looked at again. */
const quietMs = 1500;

export interface TerminalScreen {
  readonly cols: number;
  readonly rows: number;
  readonly write: (data: string) => void;
}

export interface TerminalConnection {
  readonly input: (data: string) => void;
  readonly resize: () => void;
  readonly run: (command: string) => void;
  readonly close: () => void;
}

/**
 * The escape codes switch dim text on and off again, so the notice doesn't tint the output after
 * it.
 */
const dimLine = (words: string) => `\r\n\u001b[2m${words}\u001b[22m\r\n`;
const ignore = () => {};

/** Opens a shell in a folder and keeps a screen in step with it, also over a lost connection. */
export function connectTerminal(
  workspaceId: string,
  dir: string | undefined,
  screen: TerminalScreen,
  onEnd: (notice: string) => void,
): TerminalConnection {
  let id: string | null = null;
  let isOpening = true;
  let isClosed = false;
  // Characters of shell output so far, sent as "since" on attach. Notices written straight to the
  // screen must stay out of this count.
  let received = 0;
  let early: { terminalId: string; data: string }[] = [];
  let commands: string[] = [];
  let quiet: ReturnType<typeof setTimeout> | undefined;

  const receive = (data: string) => {
    received += data.length;
    screen.write(data);
    // Every chunk restarts the timer, so a long build refreshes the folder once, after it falls
    // silent.
    clearTimeout(quiet);
    quiet = setTimeout(() => {
      void queryClient.invalidateQueries({ queryKey: queryKeys.workspace(workspaceId) });
    }, quietMs);
  };
  // Never smaller than 2 by 2: a screen of 1 column is reported as 2.
  const size = () => ({ cols: Math.max(2, screen.cols), rows: Math.max(2, screen.rows) });
  const write = (terminalId: string, data: string) =>
    rpcClient.call("terminals.write", { terminalId, data }).catch(ignore);
  // The shell runs a line once it is ended.
  const enter = (terminalId: string, command: string) =>
    write(terminalId, `${command.trimEnd().replace(/\r?\n/g, "\r")}\r`);
  const resize = () => {
    if (id) rpcClient.call("terminals.resize", { terminalId: id, ...size() }).catch(ignore);
  };

  const attach = async () => {
    // Remembered across the await, since the shell may exit or the panel close before the answer
    // arrives.
    const terminalId = id;
    if (!terminalId) return;
    try {
      const answer = await rpcClient.call("terminals.attach", { terminalId, since: received });
      if (isClosed || id !== terminalId) return;
      screen.write(
        dimLine(
          answer.data || answer.truncated
            ? "[shell reconnected — replaying buffered output]"
            : "[shell reconnected]",
        ),
      );
      // Goes through receive so that replayed text is counted and the next reconnect starts after
      // it.
      receive(answer.data);
      resize();
    } catch {
      if (isClosed || id !== terminalId) return;
      id = null;
      onEnd("The shell closed while the connection was down.");
    }
  };

  const stops = [
    rpcClient.on("terminals.data", (event) => {
      if (event.terminalId === id) receive(event.data);
      else if (isOpening) early.push(event);
    }),
    rpcClient.on("terminals.exit", ({ terminalId, code }) => {
      if (terminalId !== id) return;
      id = null;
      onEnd(code === null ? "The shell exited." : `The shell exited with code ${code}.`);
    }),
    getTransport().onReconnect(() => void attach()),
  ];

  const open = async () => {
    try {
      const opened = await rpcClient.call("terminals.open", {
        workspaceId,
        ...size(),
        ...(dir && { dir }),
      });
      const { terminalId } = opened;
      // The panel closed while the shell was being opened. Only here is its id known, so it must
      // be ended here or it would run on.
      if (isClosed) {
        await rpcClient.call("terminals.close", { terminalId }).catch(ignore);
        return;
      }
      id = terminalId;
      // Held output is filtered by id, because events of other terminals may have been kept as
      // well.
      for (const event of early) if (event.terminalId === terminalId) receive(event.data);
      // Awaiting each write keeps the queued commands in order. A command "a\nb\n" is sent as
      // "a\rb\r".
      for (const command of commands) await enter(terminalId, command);
    } catch (error) {
      if (!isClosed) onEnd(describeError(error).message);
    } finally {
      isOpening = false;
      early = [];
      commands = [];
    }
  };
  void open();

  return {
    input: (data) => {
      if (id) void write(id, data);
    },
    resize,
    // Before the shell is there commands queue up; after it has ended they are dropped.
    run: (command) => {
      if (id) void enter(id, command);
      else if (isOpening) commands.push(command);
    },
    close: () => {
      isClosed = true;
      clearTimeout(quiet);
      for (const stop of stops) stop();
      if (id) rpcClient.call("terminals.close", { terminalId: id }).catch(ignore);
    },
  };
}
