import { applyLendingChange } from "./apply-lending-change.ts";
import { desktopBridge } from "./platform.ts";

/** Lets the server reach a host through this computer, as soon as the person uses that host. */
export async function lendSshHost(host: string): Promise<void> {
  const lending = await desktopBridge?.lending?.get();
  if (lending && !lending.ssh.includes(host))
    await applyLendingChange({ kind: "ssh", host, allowed: true });
}
