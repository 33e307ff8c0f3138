import { type ChildProcess, spawn } from "node:child_process";
import { APP } from "@velmora/protocol/app";
import type { AwakeKind, PowerBlocker } from "./power-blocker.ts";
import { type AwakeProgram, windowsAwakeProgram } from "./windows-awake-program.ts";

/** Keeps the computer awake by a program that ends with its input, and so with this process too. */
export function systemPowerBlocker(
  platform: string = process.platform,
  start: (program: AwakeProgram) => ChildProcess = startHolder,
): PowerBlocker {
  return {
    hold(kind) {
      const program = start(awakeProgram(platform, kind));
      // Without such a program the computer sleeps when it wants to.
      program.on("error", () => {});
      program.stdin?.on("error", () => {});
      return () => {
        program.stdin?.end();
        program.kill();
      };
    },
  };
}

/** Answers with what it says, and is told to end by its input. */
export const startHolder = ({ file, args }: AwakeProgram): ChildProcess =>
  spawn(file, args, { stdio: ["pipe", "pipe", "ignore"], windowsHide: true });

function awakeProgram(platform: string, kind: AwakeKind): AwakeProgram {
  if (platform === "win32") return windowsAwakeProgram(kind);
  if (platform === "darwin") {
    const args = ["-i", ...(kind === "display" ? ["-d"] : []), "/bin/cat"];
    return { file: "/usr/bin/caffeinate", args };
  }
  const what = kind === "display" ? "sleep:idle" : "sleep";
  const args = [`--what=${what}`, `--who=${APP.name}`, "--why=A session is running", "cat"];
  return { file: "systemd-inhibit", args };
}
