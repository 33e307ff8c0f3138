import type { Services } from "../services.ts";

/**
 * Changes the settings, and signs out of each connector whose entry no longer is the one that was
 * signed in to: its tokens must not go to another address.
 */
export async function writeSettings(
  { settings, connectors }: Services,
  write: () => Promise<unknown>,
): Promise<void> {
  const before = settings.effective.mcpServers;
  await write();
  const now = settings.effective.mcpServers;
  for (const [name, { auth, url }] of Object.entries(before)) {
    if (auth && (now[name]?.auth !== auth || now[name].url !== url)) await connectors.signOut(name);
  }
}
