import { setTimeout as sleep } from "node:timers/promises";
import { runProgram } from "../run-program.ts";

const TRIES = 20;

/**
 * Keeps a window over all others, on Linux desktops with `wmctrl`; elsewhere it stays as it is. The
 * program finds windows by their title, so the page wears one of its own for that moment.
 */
export async function raiseForGood(
  id: number,
  evaluate: (expression: string) => Promise<unknown>,
): Promise<void> {
  if (process.platform !== "linux") return;
  const mark = `velmora-window-${process.pid}-${id}`;
  const title = await evaluate("document.title");
  await evaluate(`document.title = ${JSON.stringify(mark)}`);
  const args = ["-F", "-r", mark, "-b", "add,above"];
  for (let tried = 0; tried < TRIES; tried++) {
    const { code } = await runProgram("wmctrl", args).catch(() => ({ code: 0 }));
    if (code === 0) break;
    await sleep(100);
  }
  await evaluate(`if (document.title === "${mark}") document.title = ${JSON.stringify(title)}`);
}
