import type { BackgroundTask, LoopSchedule } from "@velmora/protocol/domain";
import { Refusal } from "@velmora/protocol/refusal";
import { runnerMethods } from "@velmora/protocol/runner";
import type { OpenFolder } from "../ports.ts";

/** How many ended tasks a session's list keeps. */
const KEEP_FINISHED = 20;
const POLL_MS = 2_000;

export interface BackgroundTasksDeps {
  /** Told the whole list after every change. */
  readonly changed: (sessionId: string, tasks: BackgroundTask[]) => void;
  readonly stopAgent: (childSessionId: string) => Promise<void>;
  readonly now?: () => number;
}

export type TaskEnd = Exclude<BackgroundTask["status"], "running">;

/** The task of a sub-agent, which models also know as its address. */
export const agentTaskId = (childSessionId: string): string => `agent:${childSessionId}`;

export interface CommandOutput {
  readonly output: string;
  /** Where the next read goes on. */
  readonly offset: number;
  readonly truncated: boolean;
  readonly running: boolean;
  readonly exitCode: number | null;
}

interface Entry {
  task: BackgroundTask;
  readonly stop: () => Promise<void> | void;
  readonly command?: BackgroundCommand;
}

/** The work that goes on beside each conversation: commands, sub-agents and loops. */
export class BackgroundTasks {
  readonly #deps: BackgroundTasksDeps;
  readonly #now: () => number;
  /** By session and task, in the order in which they were added. */
  readonly #sessions = new Map<string, Map<string, Entry>>();
  #polling: NodeJS.Timeout | undefined;
  #checking = false;

  constructor(deps: BackgroundTasksDeps) {
    this.#deps = deps;
    this.#now = deps.now ?? Date.now;
  }

  list(sessionId: string): BackgroundTask[] {
    return this.#entries(sessionId).map(({ task }) => task);
  }

  running(sessionId: string): number {
    return this.list(sessionId).filter(isRunning).length;
  }

  /** What a restart would cut off in any session. A loop just misses a beat. */
  runningWork(): number {
    const tasks = [...this.#sessions.keys()].flatMap((sessionId) => this.list(sessionId));
    return tasks.filter((task) => isRunning(task) && task.kind !== "loop").length;
  }

  addCommand(
    sessionId: string,
    { runner }: Pick<OpenFolder, "runner">,
    started: { readonly execId: string; readonly command: string; readonly description?: string },
  ): void {
    const { execId: id, command: line, description } = started;
    const command = new BackgroundCommand(runner, id);
    const stop = async () => {
      await command.kill();
      this.#end(sessionId, id, { status: "stopped" });
    };
    const task = this.#newTask(id, "command", description || line, { command: line });
    this.#add(sessionId, { task, stop, command });
    this.#polling ??= setInterval(() => this.#checkCommands(), POLL_MS).unref();
  }

  /** Answers the task's id. */
  addAgent(
    sessionId: string,
    agent: {
      readonly childSessionId: string;
      readonly description: string;
      readonly background?: boolean;
    },
  ): string {
    const { childSessionId, description, background = false } = agent;
    const id = agentTaskId(childSessionId);
    const task = this.#newTask(id, "agent", description, { sessionId: childSessionId, background });
    this.#add(sessionId, { task, stop: () => this.#deps.stopAgent(childSessionId) });
    return id;
  }

  addLoop(
    sessionId: string,
    loop: {
      readonly id: string;
      readonly prompt: string;
      readonly schedule: LoopSchedule;
      readonly stop: () => void;
    },
  ): void {
    const task = this.#newTask(loop.id, "loop", loop.prompt, { loop: loop.schedule });
    this.#add(sessionId, { task, stop: loop.stop });
  }

  loopChanged(sessionId: string, loopId: string, schedule: LoopSchedule): void {
    this.#change(sessionId, loopId, { loop: schedule });
  }

  endLoop(sessionId: string, loopId: string, status: TaskEnd, schedule: LoopSchedule): void {
    this.#end(sessionId, loopId, { status, loop: schedule });
  }

  endAgent(sessionId: string, taskId: string, status: TaskEnd): void {
    this.#end(sessionId, taskId, { status });
  }

  /** The model stopped the command itself. */
  commandKilled(sessionId: string, execId: string): void {
    this.#end(sessionId, execId, { status: "stopped" });
  }

  /** What a command has put out from a place on, counted in characters. */
  async output(sessionId: string, taskId: string, since: number): Promise<CommandOutput> {
    const entry = this.#sessions.get(sessionId)?.get(taskId);
    if (!entry?.command) throw new Refusal("not_found", "There is no such background command.");
    const read = await entry.command.read(since);
    // A runner can go on listing a command that was stopped.
    return { ...read, running: read.running && isRunning(entry.task) };
  }

  async stop(sessionId: string, taskId: string): Promise<void> {
    const entry = this.#sessions.get(sessionId)?.get(taskId);
    if (!entry) throw new Refusal("not_found", "There is no such background task.");
    if (isRunning(entry.task)) await entry.stop();
  }

  clearFinished(sessionId: string): void {
    if (this.#forgetFinished(sessionId, 0)) this.#announce(sessionId);
  }

  /** For a session that is being deleted, after which nobody could stop its commands. */
  forget(sessionId: string): void {
    for (const { task, command } of this.#entries(sessionId)) {
      // Its folder may be out of reach, and nobody waits for that.
      if (isRunning(task)) command?.kill();
    }
    this.#sessions.delete(sessionId);
  }

  dispose(): void {
    clearInterval(this.#polling);
    this.#polling = undefined;
  }

  #newTask(
    id: string,
    kind: BackgroundTask["kind"],
    title: string,
    facts: Partial<BackgroundTask>,
  ): BackgroundTask {
    return {
      id,
      kind,
      title,
      command: null,
      sessionId: null,
      background: false,
      loop: null,
      startedAt: this.#now(),
      endedAt: null,
      status: "running",
      exitCode: null,
      ...facts,
    };
  }

  #add(sessionId: string, entry: Entry): void {
    const tasks = this.#sessions.get(sessionId) ?? new Map<string, Entry>();
    this.#sessions.set(sessionId, tasks);
    tasks.set(entry.task.id, entry);
    this.#forgetFinished(sessionId, KEEP_FINISHED);
    this.#announce(sessionId);
  }

  /** Keeps so many of the tasks that ended; tells whether any went. */
  #forgetFinished(sessionId: string, keep: number): boolean {
    const finished = this.list(sessionId).filter((task) => !isRunning(task));
    const dropped = finished.slice(0, Math.max(0, finished.length - keep));
    for (const { id } of dropped) this.#sessions.get(sessionId)?.delete(id);
    return dropped.length > 0;
  }

  #end(
    sessionId: string,
    taskId: string,
    end: { readonly status: TaskEnd } & Partial<BackgroundTask>,
  ): void {
    this.#change(sessionId, taskId, { ...end, endedAt: this.#now() });
  }

  /** A task that ended stays as it was then. */
  #change(sessionId: string, taskId: string, patch: Partial<BackgroundTask>): void {
    const entry = this.#sessions.get(sessionId)?.get(taskId);
    if (!entry || !isRunning(entry.task)) return;
    entry.task = { ...entry.task, ...patch };
    this.#announce(sessionId);
  }

  #announce(sessionId: string): void {
    this.#deps.changed(sessionId, this.list(sessionId));
  }

  async #checkCommands(): Promise<void> {
    if (this.#checking) return;
    const running = [...this.#sessions.keys()].flatMap((sessionId) =>
      this.#entries(sessionId).flatMap(({ task, command }) =>
        command && isRunning(task) ? { sessionId, id: task.id, command } : [],
      ),
    );
    if (running.length === 0) {
      this.dispose();
      return;
    }
    this.#checking = true;
    const checks = running.map(async ({ sessionId, id, command }) => {
      const end = await command.check();
      if (end) this.#end(sessionId, id, end);
    });
    await Promise.all(checks).finally(() => {
      this.#checking = false;
    });
  }

  #entries(sessionId: string): Entry[] {
    return [...(this.#sessions.get(sessionId)?.values() ?? [])];
  }
}

const isRunning = ({ status }: BackgroundTask) => status === "running";

/** A command that its runner goes on with by itself. */
class BackgroundCommand {
  readonly #runner: OpenFolder["runner"];
  readonly #execId: string;
  #checkedTo = 0;

  constructor(runner: OpenFolder["runner"], execId: string) {
    this.#runner = runner;
    this.#execId = execId;
  }

  async read(sinceOffset: number): Promise<CommandOutput> {
    const answer = await this.#runner.call("shell.read", { execId: this.#execId, sinceOffset });
    return runnerMethods["shell.read"].result.parse(answer);
  }

  /** How the command ended, or null while it runs. */
  async check(): Promise<{ status: TaskEnd; exitCode?: number | null } | null> {
    try {
      // Only what is new, since a chatty command would send everything again each time.
      const { offset, running, exitCode } = await this.read(this.#checkedTo);
      this.#checkedTo = offset;
      return running ? null : { status: exitCode === 0 ? "done" : "failed", exitCode };
    } catch {
      // A runner that started anew, or is gone, took the command with it.
      return { status: "stopped" };
    }
  }

  async kill(): Promise<void> {
    // A command that can't be reached is as good as stopped.
    await this.#runner.call("shell.kill", { execId: this.#execId }).catch(() => {});
  }
}
