/*
 * Opens terminals and passes bytes between them and the client. Opening starts `script`, waits
 * until the shell inside has told its device and session, and only then stores the terminal under
 * a new id. From there output leaves as notifications, while the other calls find the terminal by
 * its id. Two sessions belong to each terminal, that of `script` and that of the shell, and both
 * have to be registered and killed.
 */
import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Readable, Writable } from "node:stream";
import { promisify } from "node:util";
import type { RunnerContext } from "../context.ts";
import { cancelled, ioError, unknownId } from "../errors.ts";
import type { Methods } from "../methods.ts";
import { exitCode } from "./process-end.ts";
import { startProcess } from "./start-process.ts";

interface Terminal {
  /** The terminal's device, such as /dev/pts/3. */
  readonly device: string;
  readonly input: Writable;
  readonly kill: () => void;
}

type TerminalMethod = "pty.open" | "pty.write" | "pty.resize" | "pty.close";

const isMac = process.platform === "darwin";

/**
 * Terminals without a native addon: `script` makes a real one for its child and copies between it
 * and our pipes.
 */
export function terminalMethods(context: RunnerContext): Methods<TerminalMethod> {
  const { roots, shell, env, sessions, outbox } = context;
  const terminals = new Map<string, Terminal>();

  const terminalOf = (ptyId: string): Terminal => {
    const terminal = terminals.get(ptyId);
    if (!terminal) throw unknownId("terminal", ptyId);
    return terminal;
  };

  return {
    "pty.open": async ({ cwd = ".", cols, rows }, signal) => {
      const place = await roots.place(cwd);
      const child = await startProcess(sessions, scriptCommand(cols, rows), {
        cwd: place.real,
        env: { ...env, TERM: "xterm-256color", SHELL: shell },
        stdio: ["pipe", "pipe", "ignore", "pipe"],
      });
      const { stdin, stdout } = child;
      const about = child.stdio[3];
      if (!stdin || !stdout || !about || !("read" in about)) throw new Error("A pipe is missing");

      // Nothing can be resized or fully killed before these are known, so the call waits for them.
      const [device, session] = await firstLines(about, 2);
      if (!device || !session) throw ioError("EIO", "The terminal's shell didn't start");
      sessions.started(Number(session));

      const kill = () => {
        sessions.kill(Number(session));
        child.killAll();
      };
      // The caller of a cancelled call gets no id to close the terminal with, so it ends here,
      // before it is stored.
      if (signal.aborted) {
        kill();
        throw cancelled();
      }

      const ptyId = randomUUID();
      terminals.set(ptyId, { device, input: stdin, kill });
      stdout.on("data", (data: Buffer) => {
        outbox.notify("pty.data", { ptyId, b64: data.toString("base64") });
        // Reading rests until the client has taken this piece. A program that writes quickly then
        // fills the pipe and has to wait, instead of filling our memory.
        stdout.pause();
        outbox.whenFree(() => stdout.resume());
      });
      // Unlike its exit, this comes after the last output.
      child.once("close", (code, signal) => {
        terminals.delete(ptyId);
        sessions.leaderEnded(Number(session));
        outbox.notify("pty.exit", { ptyId, code: exitCode(code, signal) });
      });
      return { ptyId };
    },

    "pty.write": ({ ptyId, data }) => {
      terminalOf(ptyId).input.write(data);
      return {};
    },

    "pty.resize": async ({ ptyId, cols, rows }) => {
      const size = ["cols", String(cols), "rows", String(rows)];
      // The two systems' `stty` name the device by different flags.
      await promisify(execFile)("stty", [isMac ? "-f" : "-F", terminalOf(ptyId).device, ...size]);
      return {};
    },

    "pty.close": ({ ptyId }) => {
      terminalOf(ptyId).kill();
      // Later calls with this id fail at once, while `pty.exit` still follows when the process's
      // streams have closed.
      terminals.delete(ptyId);
      return {};
    },
  };
}

/** The shell first tells its terminal and its session over the file descriptor 3. */
function scriptCommand(cols: number, rows: number): [string, ...string[]] {
  // `exec` keeps the process number, so the `$$` told here is also the interactive shell's. The
  // descriptor is closed first, so that the shell doesn't inherit it.
  const about = "tty >&3; echo $$ >&3; exec 3>&-";
  const start = `stty cols ${cols} rows ${rows}; ${about}; exec "$SHELL" -i`;
  // On a Mac the command follows the file as separate words; elsewhere it is one string after the
  // flags, where `e` passes on the command's exit code and `f` writes output out at once.
  return isMac
    ? ["script", "-q", "/dev/null", "/bin/sh", "-c", start]
    : ["script", "-qefc", start, "/dev/null"];
}

/** The first lines of a stream, or fewer when it ends before. */
function firstLines(stream: Readable, count: number): Promise<string[]> {
  return new Promise((resolve) => {
    let text = "";
    stream.setEncoding("utf8").on("data", (data: string) => {
      text += data;
      // A line counts only with its newline: "/dev/pts/3\n4242\n" splits into three parts, one
      // more than the two wanted.
      if (text.split("\n").length > count) resolve(text.split("\n").slice(0, count));
    });
    stream.once("end", () => resolve([]));
  });
}
