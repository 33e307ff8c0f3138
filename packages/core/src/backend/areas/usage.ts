/*
 * Builds what measures and limits the use of models: the limits, the recorders for text and media,
 * and the source that usage is read from. The limits get settings, people and admins as functions,
 * so changes to accounts or settings count at the next call.
 */
import type { UsageEntry } from "../../agent/ports.ts";
import { UsageLimits } from "../../usage/usage-limits.ts";
import type { Area } from "../area.ts";
import { usageHandlers } from "../handlers/usage.ts";
import type { Services } from "../services.ts";
import { type MediaUsageRecorder, mediaUsageRecorder } from "../usage/media-usage-recorder.ts";
import { usageRecorder } from "../usage/usage-recorder.ts";
import { type UsageSource, usageSource } from "../usage/usage-source.ts";

export interface UsageServices {
  readonly usageLimits: UsageLimits;
  /** Keeps what a request to a text model used. Never fails its caller. */
  readonly recordUsage: (entry: UsageEntry) => void;
  readonly recordMediaUsage: MediaUsageRecorder;
  readonly usageSource: UsageSource;
}

export const usage: Area = { build, handlers: [usageHandlers] };

function build(services: Services): UsageServices {
  const { database, settings, accounts } = services;
  const usageLimits = new UsageLimits({
    database,
    settings: () => settings.effective,
    // An account without limits of its own gives null, not undefined.
    person: (userId) => accounts.get(userId).limits ?? null,
    // Names the admins who aren't disabled, by username where the name is empty. The list is made
    // anew at each call.
    admins: () =>
      accounts
        .list()
        .filter(({ role, disabled }) => role === "admin" && !disabled)
        .map(({ name, username }) => name || username),
  });
  return {
    usageLimits,
    recordUsage: usageRecorder(services),
    recordMediaUsage: mediaUsageRecorder(services),
    usageSource: usageSource(services),
  };
}
