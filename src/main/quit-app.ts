import type { Shell } from "./shell.ts";

/** Ends everything in order, and the process with it. */
export async function quitApp(shell: Shell): Promise<void> {
  const { services, computer, host, options } = shell;
  options.log.write("quitting");
  services.awake.stop();
  computer.dispose().catch(() => {});
  services.speech.closeAll();
  shell.updates?.installOnQuit();
  await Promise.all([
    host.quit(),
    shell.browser?.close(),
    shell.pane.browser.close(),
    shell.extension?.stop(),
  ]);
  process.exit(0);
}
