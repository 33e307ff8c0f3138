import { setTimeout as sleep } from "node:timers/promises";
import type { Shell } from "./shell.ts";

const COMPUTER_MS = 2000;

/** Ends everything in order, and the process with it. */
export async function quitApp(shell: Shell): Promise<void> {
  const { services, computer, host, options } = shell;
  options.log.write("quitting");
  services.awake.stop();
  // The person gets back what the agent had, but a helper that hangs keeps nobody from quitting.
  const computerBack = Promise.race([computer.dispose().catch(() => {}), sleep(COMPUTER_MS)]);
  services.speech.closeAll();
  shell.updates?.installOnQuit();
  await Promise.all([
    computerBack,
    host.quit(),
    shell.browser?.close(),
    shell.pane.browser.close(),
    shell.extension?.stop(),
  ]);
  process.exit(0);
}
