import { chownSync, copyFileSync, existsSync } from "node:fs";
import { join } from "node:path";
import type { BrowserProfile } from "./browser-profile.ts";

/** Whether windows can be seen where this process runs. */
export function hasDisplay(platform: string, env: NodeJS.ProcessEnv): boolean {
  return platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
}

/** The environment in which the browser finds the display, also as another user. */
export function displayEnvironment(
  env: NodeJS.ProcessEnv,
  { folder, user }: BrowserProfile,
): NodeJS.ProcessEnv {
  const cookies = env.XAUTHORITY || join(env.HOME ?? "/root", ".Xauthority");
  if (!user || !existsSync(cookies)) return env;
  // The other user can't read this one's file.
  const copy = join(folder, "Xauthority");
  copyFileSync(cookies, copy);
  chownSync(copy, user.uid, user.gid);
  return { ...env, XAUTHORITY: copy };
}
