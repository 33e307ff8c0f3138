import { join } from "node:path";
import type { BrowserStatus } from "@velmora/protocol/browser-status";
import { z } from "zod";
import type { SystemApps } from "../../runtime/system-apps.ts";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import { NO_EXTENSION } from "../host/request-answers.ts";

export interface ExtensionNeeds {
  readonly apps: Pick<SystemApps, "reveal">;
  /** The extension itself, for people who add it by hand. */
  readonly folder: string;
  /** Null when the way to the person's browsers didn't start. */
  readonly status: () => BrowserStatus | null;
}

/** The extension of the person's own browsers. */
export function extensionChannels(channels: PageChannels, needs: ExtensionNeeds): void {
  const { apps, folder, status } = needs;
  channels.answer("browserExtension:status", z.undefined(), () => ({
    ...(status() ?? { connected: false, problem: NO_EXTENSION }),
    extensionDir: folder,
  }));
  channels.answer("browserExtension:reveal", z.undefined(), () =>
    apps.reveal(join(folder, "manifest.json")),
  );
}
