/*
 * Tells a client what it is connected to and what it can use there, and takes note of the launch
 * it belongs to. The answer depends on the platform, the settings and the connection, and is put
 * together anew at each call.
 */
import { APP } from "@velmora/protocol/app";
import { DEVICE_LINK_PROTOCOL } from "@velmora/protocol/device-link";
import { isLocal } from "../backend-platform.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { canShare } from "../network/network-sharing.ts";

export const appHandlers: HandlerFamily = ({ platform, settings, temporaryChats, coopHost }) => ({
  "app.info": (_input, { connection }) => {
    const onServer = platform.surface === "web";
    // Spreading false adds nothing, so optional keys are absent rather than false. A connection
    // from the network gets sharedComputer; others get networkShare, and only where sharing is
    // possible.
    return {
      name: APP.name,
      version: APP.version,
      surface: platform.surface,
      platform: process.platform,
      dataDir: platform.dataDir,
      ...(onServer && { deviceLink: DEVICE_LINK }),
      imageGeneration: true,
      videoGeneration: true,
      audioGeneration: true,
      unifiedChat: true,
      planAuto: true,
      usageLimits: true,
      coopLinks: coopHost.enabled(),
      auditLog: !isLocal(platform),
      terminalSignIn: onServer,
      deviceOnlyModels: onServer,
      reports: settings.effective.reports.enabled,
      ...(connection.client.network
        ? { sharedComputer: true }
        : canShare(platform) && { networkShare: true }),
    };
  },

  "app.launch": async ({ install, launch: id }, context) => {
    // Joins person and install, so two people who use the same install have separate launches.
    const launch = { key: `${me(context).id}|${install}`, id };
    context.connection.launch = launch;
    await temporaryChats.launched(launch);
    return { ok: true };
  },
});

/**
 * May stand below its use, because app.info reads it when called, after the module has loaded.
 */
const DEVICE_LINK = {
  protocol: DEVICE_LINK_PROTOCOL,
  services: ["runner", "scratch", "ssh", "mcp", "home", "http", "ws", "computer", "browser"],
};
