/*
 * Runs WindowsSystemAwake on real child processes with a clock that moves only when told, and
 * watches whether it trusts the program or turns to the display. The trial helper builds these
 * parts and keeps what was started, so that a test can wait for its output or its end. The last
 * test looks only at the command line that each platform gets.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { HeldClock } from "@velmora/core/scripted-clock";
import { expect, onTestFinished, test, vi } from "vitest";
import { systemPowerBlocker } from "../../runtime/system-power-blocker.ts";
import type { AwakeProgram } from "../../runtime/windows-awake-program.ts";
import { WindowsSystemAwake } from "./windows-system-awake.ts";

/** Stands in for PowerShell, with another script. */
function trial(script: string) {
  const release = vi.fn();
  const hold = vi.fn(() => release);
  const clock = new HeldClock();
  const started: ChildProcess[] = [];
  const start = (_program: AwakeProgram) => {
    // Stdin is a pipe that stays open, so a script with "read line" lives until stop ends its
    // input or kills it.
    const program = spawn("sh", ["-c", script], { stdio: ["pipe", "pipe", "ignore"] });
    started.push(program);
    return program;
  };
  onTestFinished(() => {
    for (const program of started) program.kill();
  });
  const awake = new WindowsSystemAwake({ hold }, start, clock);
  return { awake, clock, hold, release, started };
}

test("Windows is kept awake by one program, which ends when it is let go", async () => {
  const { awake, clock, hold, started } = trial("echo held; read line");
  awake.start();
  awake.start();
  const [program] = started;
  if (!program?.stdout) throw new Error("Nothing was started.");
  // The word "held" must have arrived before the clock moves, or the 20 seconds would count as no
  // answer and the display would be held.
  await once(program.stdout, "data");
  clock.pass(20_000);
  // Listening starts before stop, so the exit can't be missed.
  const ended = once(program, "exit");
  awake.stop();
  await ended;
  expect(started).toHaveLength(1);
  expect(hold).not.toHaveBeenCalled();
});

// Each row gives a script and the time to pass. The first two programs exit by themselves, which
// is enough for the fallback; the third stays silent, so the full 20,000 ms of the start limit
// must go by.
test.each([
  ["Windows refuses", "exit 1", 0],
  ["it ends later", "echo held", 0],
  ["it never answers", "read line", 20_000],
])("the display stays on when %s", async (_when, script, passes) => {
  const { awake, clock, hold, release } = trial(script);
  awake.start();
  clock.pass(passes);
  await vi.waitFor(() => expect(hold.mock.calls).toEqual([["display"]]));
  awake.stop();
  expect(release).toHaveBeenCalledOnce();
});

test("each system is asked in its own way", () => {
  const started: string[] = [];
  const start = ({ file, args }: AwakeProgram) => {
    started.push([file, ...args.slice(0, 2)].join(" "));
    return spawn("true");
  };
  for (const platform of ["linux", "darwin", "win32"]) {
    systemPowerBlocker(platform, start).hold("system")();
  }
  expect(started).toEqual([
    "systemd-inhibit --what=sleep --who=Velmora",
    "/usr/bin/caffeinate -i /bin/cat",
    "powershell.exe -NoProfile -NonInteractive",
  ]);
});
