import { fork } from "node:child_process";
import { once } from "node:events";
import { type Channel, channelOver } from "@velmora/protocol/channel";
import { processLine } from "@velmora/protocol/channel-lines";

export interface ChildProgram {
  /** Its own file. */
  readonly file: string;
  readonly args: readonly string[];
  readonly env: NodeJS.ProcessEnv;
  /** What the system lists it as. */
  readonly name: string;
}

/** The process that the shell runs beside itself. */
export interface HostedChild {
  readonly channel: Channel;
  /** Settles with its exit code; null when it was killed. */
  readonly ended: Promise<number | null>;
  kill(): void;
}

export function startChild({ file, args, env, name }: ChildProgram): HostedChild {
  const child = fork(file, args, {
    serialization: "advanced",
    env,
    execArgv: [...process.execArgv, `--title=${name}`],
  });
  const ended = once(child, "exit").then(
    ([code]) => code as number | null,
    () => null,
  );
  return {
    channel: channelOver(processLine(child)),
    ended,
    kill: () => child.kill("SIGKILL"),
  };
}
