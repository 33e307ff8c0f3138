/*
 * Runs shell commands, each in a new process, and carries only the working folder from one to the
 * next. A foreground command streams its output as notifications and answers when it has ended; a
 * background one answers at once with an id, by which its output is read and its processes are
 * killed. Both go through `startCommand`, which joins the output streams and learns the final
 * folder. Shells and background commands live in two maps that belong to one call of
 * `shellMethods`.
 */
import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import type { RunnerParams, RunnerResult } from "@velmora/protocol/runner";
import type { RunnerContext } from "./context.ts";
import { invalidParams, unknownId } from "./errors.ts";
import { LiveOutput } from "./live-output.ts";
import type { Methods } from "./methods.ts";
import { openOutputPipe } from "./output-pipe.ts";
import { processEnd } from "./process-end.ts";
import { startProcess } from "./start-process.ts";
import { TextTail } from "./text-tail.ts";

/** UTF-16 units that are kept of a command's output. */
const MAX_OUTPUT = 1_000_000;

/** All that a shell keeps between its commands, each of which is a process of its own. */
interface Shell {
  /**
   * Where the next command starts; a foreground command replaces it when it ends.
   */
  folder: string;
}

interface BackgroundCommand {
  readonly output: TextTail;
  readonly kill: () => void;
  running: boolean;
  exitCode: number | null;
}

type ShellMethod = "shell.open" | "shell.exec" | "shell.read" | "shell.kill";
type ShellCommand = RunnerParams<"shell.exec">;

export function shellMethods(context: RunnerContext): Methods<ShellMethod> {
  const { roots, root, outbox } = context;
  const shells = new Map<string, Shell>();
  // Entries stay after their command has ended, so its output and exit code can still be read and
  // its id can't be taken again.
  const commands = new Map<string, BackgroundCommand>();

  const commandOf = (execId: string): BackgroundCommand => {
    const command = commands.get(execId);
    if (!command) throw unknownId("command", execId);
    return command;
  };

  async function runInForeground(
    shell: Shell,
    { command, timeoutMs, execId }: ShellCommand,
    signal: AbortSignal,
  ): Promise<RunnerResult<"shell.exec">> {
    const live = new LiveOutput((chunk) => {
      if (execId !== undefined) outbox.notify("shell.output", { execId, chunk });
    });
    // The first half of the limit goes here and the remainder to `rest`, so long output keeps its
    // beginning as well as its tail.
    let start = "";
    const rest = new TextTail(MAX_OUTPUT / 2);
    const started = await startCommand(context, shell.folder, command, (text) => {
      live.push(text);
      // With 499,990 units in `start`, a chunk of 30 gives it 10 and `rest` 20; once `start` is
      // full, the slice is empty.
      const startPart = text.slice(0, MAX_OUTPUT / 2 - start.length);
      start += startPart;
      rest.push(text.slice(startPart.length));
    });
    try {
      const end = await processEnd({ ...started, timeoutMs, signal });
      // No folder arrives when the shell was killed before its trap could run; the previous one
      // then stays.
      shell.folder = await existingFolder(started.folder() || shell.folder, root);
      const { text, truncated } = rest.since(0);
      return { output: start + text, truncated, ...end, cwd: shell.folder };
    } finally {
      live.end();
      started.stopListening();
    }
  }

  async function runInBackground(
    shell: Shell,
    { command, timeoutMs, execId = randomUUID() }: ShellCommand,
  ): Promise<RunnerResult<"shell.exec">> {
    if (commands.has(execId)) throw invalidParams(`There is already a command ${execId}`);
    const output = new TextTail(MAX_OUTPUT);
    const started = await startCommand(context, shell.folder, command, (text) => output.push(text));
    const running: BackgroundCommand = {
      output,
      kill: started.kill,
      running: true,
      exitCode: null,
    };
    commands.set(execId, running);
    // Not awaited, so that the id is answered while the command runs. No signal is passed either:
    // a cancelled request doesn't stop it. Its final folder is ignored, so a `cd` in the
    // background doesn't move the shell.
    processEnd({ ...started, timeoutMs }).then(({ exitCode, stillRunning }) => {
      running.running = stillRunning;
      running.exitCode = exitCode;
    });
    return { execId };
  }

  return {
    "shell.open": async ({ cwd = "." }) => {
      const { asked } = await roots.place(cwd);
      const shellId = randomUUID();
      shells.set(shellId, { folder: asked });
      return { shellId };
    },

    "shell.exec": async (command, signal) => {
      const shell = shells.get(command.shellId);
      if (!shell) throw unknownId("shell", command.shellId);
      // Something may have deleted the folder since the last command, and a process can't start in
      // a missing one.
      shell.folder = await existingFolder(shell.folder, root);
      return command.background
        ? runInBackground(shell, command)
        : runInForeground(shell, command, signal);
    },

    "shell.read": ({ execId, sinceOffset = 0 }) => {
      const { output, running, exitCode } = commandOf(execId);
      // Nothing is awaited between taking the text and its length, so no output can slip in
      // between them.
      const { text, truncated } = output.since(sinceOffset);
      return { output: text, offset: output.length, truncated, running, exitCode };
    },

    "shell.kill": ({ execId }) => {
      const command = commandOf(execId);
      // What an ended command left behind is killed too.
      command.kill();
      // `running` changes only in a later promise callback, so this still tells whether the
      // command ran before the kill.
      return { killed: command.running };
    },
  };
}

/** Starts a shell for one command; its final folder comes over the file descriptor 3. */
async function startCommand(
  { shell, env, sessions }: RunnerContext,
  folder: string,
  command: string,
  onOutput: (text: string) => void,
) {
  const pipe = await openOutputPipe();
  // The trap is set before the command so that it also runs after an early `exit`. Output and
  // errors share one writer, which keeps them in the order they were written.
  const child = await startProcess(sessions, [shell, "-c", `trap 'pwd >&3' EXIT; ${command}`], {
    cwd: folder,
    env,
    stdio: ["ignore", pipe.writer, pipe.writer, "pipe"],
  }).finally(pipe.handedOver);

  let listener = onOutput;
  // Decoding in the stream keeps a character whole when its bytes arrive in two chunks.
  pipe.reader.setEncoding("utf8").on("data", (text: string) => listener(text));
  let finalFolder = "";
  const folderPipe = child.stdio[3];
  const outputs = [pipe.reader];
  if (folderPipe && "read" in folderPipe) {
    folderPipe.setEncoding("utf8").on("data", (text: string) => {
      finalFolder += text;
    });
    outputs.push(folderPipe);
  }
  return {
    child,
    outputs,
    kill: () => sessions.kill(child.pid),
    // Removes just the line break that `pwd` adds, as a folder's name may hold others.
    folder: () => finalFolder.replace(/\n$/, ""),
    /** What still runs goes on writing, and must not fail for want of a reader. */
    stopListening: () => {
      listener = () => {};
    },
  };
}

/**
 * Any failure of `stat` counts as a missing folder, and a file in its place also leads back to the
 * root.
 */
async function existingFolder(folder: string, root: string): Promise<string> {
  const stats = await stat(folder).catch(() => null);
  return stats?.isDirectory() ? folder : root;
}
