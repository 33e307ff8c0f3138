/*
 * Runs shell commands, each in a new process, and carries the folder from one to the next. An
 * opened shell is only an entry with a folder; a command starts there and reports over a separate
 * pipe where it ended. In the foreground the call waits for the end, sends output on meanwhile and
 * stores the new folder. In the background it answers with an id at once, and later calls read or
 * kill the command by that id. Both ways share the same start and the same wait for the end.
 */
import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import type { Readable } from "node:stream";
import type { RunnerParams, RunnerResult } from "@velmora/protocol/runner";
import type { RunnerContext } from "../context.ts";
import { cancelled, invalidParams, unknownId } from "../errors.ts";
import type { Methods } from "../methods.ts";
import { ignoringFoundRepositories } from "./git-environment.ts";
import { LiveOutput } from "./live-output.ts";
import { openOutputPipe } from "./output-pipe.ts";
import { processEnd } from "./process-end.ts";
import { startProcess } from "./start-process.ts";
import { TextTail } from "./text-tail.ts";

/** UTF-16 units that are kept of a command's output. */
const MAX_OUTPUT = 1_000_000;

/** All that a shell keeps between its commands, each of which is a process of its own. */
interface Shell {
  /**
   * Only foreground commands change this; a background command's final folder isn't taken over.
   */
  folder: string;
}

interface BackgroundCommand {
  readonly output: TextTail;
  readonly kill: () => void;
  /**
   * Stays true after a timeout if the killed process hasn't gone within the wait.
   */
  running: boolean;
  exitCode: number | null;
}

type ShellMethod = "shell.open" | "shell.exec" | "shell.read" | "shell.kill";
type ShellCommand = RunnerParams<"shell.exec">;

export function shellMethods(context: RunnerContext): Methods<ShellMethod> {
  const { roots, root, outbox } = context;
  const shells = new Map<string, Shell>();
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
    let start = "";
    // The first half of the limit goes to `start` and the last half stays here. Of 1,200,000
    // units, `start` takes 500,000, this gets 700,000 and gives back the last 500,000, marked as
    // truncated.
    const rest = new TextTail(MAX_OUTPUT / 2);
    const started = await startCommand(context, shell.folder, command, (text) => {
      live.push(text);
      // Once `start` is full this is empty, and the whole piece goes to `rest`.
      const startPart = text.slice(0, MAX_OUTPUT / 2 - start.length);
      start += startPart;
      rest.push(text.slice(startPart.length));
    });
    try {
      const end = await processEnd({ ...started, timeoutMs, signal });
      // A shell that ends without running its trap tells no folder, so the one from before stays.
      shell.folder = await existingFolder(started.folder() || shell.folder, root);
      const { text, truncated } = rest.since(0);
      return { output: start + text, truncated, ...end, cwd: shell.folder };
    } finally {
      // Sends the last batch before the call is answered, so no live output follows the answer.
      live.end();
      started.stopListening();
    }
  }

  async function runInBackground(
    shell: Shell,
    { command, timeoutMs, execId = randomUUID() }: ShellCommand,
    signal: AbortSignal,
  ): Promise<RunnerResult<"shell.exec">> {
    if (commands.has(execId)) throw invalidParams(`There is already a command ${execId}`);
    const output = new TextTail(MAX_OUTPUT);
    const started = await startCommand(context, shell.folder, command, (text) => output.push(text));
    // The last look at the signal: once the call has answered, only a timeout or `shell.kill` ends
    // the command from here.
    if (signal.aborted) {
      started.kill();
      throw cancelled();
    }
    const running: BackgroundCommand = {
      output,
      kill: started.kill,
      running: true,
      exitCode: null,
    };
    commands.set(execId, running);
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
      // The folder may have been removed since the last command, and a process can't be started in
      // a missing one.
      shell.folder = await existingFolder(shell.folder, root);
      return command.background
        ? runInBackground(shell, command, signal)
        : runInForeground(shell, command, signal);
    },

    "shell.read": ({ execId, sinceOffset = 0 }) => {
      const { output, running, exitCode } = commandOf(execId);
      // The offset returned below is the end of all output so far; given back as `sinceOffset`, it
      // yields only what came later.
      const { text, truncated } = output.since(sinceOffset);
      return { output: text, offset: output.length, truncated, running, exitCode };
    },

    "shell.kill": ({ execId }) => {
      const command = commandOf(execId);
      // What an ended command left behind is killed too.
      command.kill();
      // Still the state from before the kill, as it changes only in a later turn of the event
      // loop.
      return { killed: command.running };
    },
  };
}

/**
 * Tells the shell's final folder over the file descriptor 3, which is then free for the command:
 * it is the first that scripts take for themselves. A command that traces itself doesn't trace this.
 */
const TELL_FOLDER = "exec 8>&3 3>&-; trap '{ set +x; } 2>/dev/null; pwd >&8' EXIT; ";

/** Starts a shell for one command. */
async function startCommand(
  { shell, env, sessions }: RunnerContext,
  folder: string,
  command: string,
  onOutput: (text: string) => void,
) {
  // The streams call whatever this holds, so it can be swapped for a function that drops the text
  // while they are still read.
  let listener = onOutput;
  const outputs: Readable[] = [];
  const listen = (stream: Readable, onText: (text: string) => void) => {
    outputs.push(stream.setEncoding("utf8").on("data", onText));
  };

  // A full disk takes no new pipe, but commands are what makes room on it.
  const pipe = await openOutputPipe().catch(() => null);
  if (pipe) listen(pipe.reader, (text) => listener(text));
  const output = pipe?.writer ?? "pipe";
  // Our copy of the writing end is closed whether or not the start works; the reader would
  // otherwise never come to an end.
  const child = await startProcess(sessions, [shell, "-c", TELL_FOLDER + command], {
    cwd: folder,
    env: ignoringFoundRepositories(env),
    stdio: ["ignore", output, output, "pipe"],
  }).finally(pipe?.handedOver);

  let finalFolder = "";
  // Both are null when the command writes to our own pipe. Without that pipe they are read
  // separately, and the order between them isn't certain.
  for (const stream of [child.stdout, child.stderr]) {
    if (stream) listen(stream, (text) => listener(text));
  }
  const folderPipe = child.stdio[3];
  // Being among the outputs, this pipe is drained before the final folder is asked for.
  if (folderPipe && "read" in folderPipe) {
    listen(folderPipe, (text) => {
      finalFolder += text;
    });
  }
  return {
    child,
    outputs,
    kill: child.killAll,
    // Takes off only the newline that `pwd` adds, as a folder's name may itself end in one.
    folder: () => finalFolder.replace(/\n$/, ""),
    /** What still runs goes on writing, and must not fail for want of a reader. */
    stopListening: () => {
      listener = () => {};
    },
  };
}

/**
 * Falls back to the root also when the path is now a file or can't be looked at.
 */
async function existingFolder(folder: string, root: string): Promise<string> {
  const stats = await stat(folder).catch(() => null);
  return stats?.isDirectory() ? folder : root;
}
