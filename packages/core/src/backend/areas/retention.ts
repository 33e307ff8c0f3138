/*
 * Builds what decides how long things stay: checkpoints, the daily cleanup and temporary chats. It
 * creates one of each per backend and registers the handlers for checkpoints and privacy.
 */
import { Checkpoints } from "../../checkpoints/checkpoints.ts";
import type { Area } from "../area.ts";
import { DailyCleanup } from "../daily-cleanup.ts";
import { checkpointHandlers } from "../handlers/checkpoints.ts";
import { privacyHandlers } from "../handlers/privacy.ts";
import type { Services } from "../services.ts";
import { TemporaryChats } from "../sessions/temporary-chats.ts";

export interface RetentionServices {
  readonly checkpoints: Checkpoints;
  readonly dailyCleanup: DailyCleanup;
  readonly temporaryChats: TemporaryChats;
}

export const retention: Area = { build, handlers: [checkpointHandlers, privacyHandlers] };

function build(services: Services): RetentionServices {
  // Checkpoints get just these three, with sessions serving as their repo. The other two receive
  // all services and choose for themselves what they use.
  const { database, blobs, sessions } = services;
  return {
    checkpoints: new Checkpoints({ database, blobs, repo: sessions }),
    dailyCleanup: new DailyCleanup(services),
    temporaryChats: new TemporaryChats(services),
  };
}
