/*
 * Connects a page's requests about updates to the UpdateService, which does all the work; the
 * schemas let through only a known update channel and a plain yes or no for automatic updates.
 */
import { UpdateChannel } from "@velmora/protocol/server-updates";
import { z } from "zod";
import type { PageChannels } from "../../runtime/window/page-channels.ts";
import type { UpdateService } from "../../updater/update-service.ts";

/**
 * For requests that carry no data.
 */
const Nothing = z.undefined();

/** The app's own updates. */
export function updateChannels(channels: PageChannels, updates: UpdateService): void {
  channels.answer("updates:status", Nothing, () => updates.status());
  channels.answer("updates:check", Nothing, () => updates.check());
  channels.answer("updates:setChannel", UpdateChannel, (channel) => updates.setChannel(channel));
  channels.answer("updates:setAutomatic", z.boolean(), (on) => updates.setAutomatic(on));
  channels.answer("updates:download", Nothing, () => updates.download());
  channels.answer("updates:install", Nothing, () => updates.install());
}
