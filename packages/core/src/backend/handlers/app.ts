import { APP } from "@velmora/protocol/app";
import { isLocal } from "../backend-platform.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const appHandlers: HandlerFamily = ({ platform, settings }) => ({
  "app.info": (_input, { connection }) => {
    const onServer = platform.surface === "web";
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
      coopLinks: false,
      auditLog: !isLocal(platform),
      terminalSignIn: onServer,
      deviceOnlyModels: onServer,
      reports: settings.effective.reports.enabled,
      ...(connection.client.network
        ? { sharedComputer: true }
        : isLocal(platform) && platform.share && { networkShare: true }),
    };
  },
});

const DEVICE_LINK = {
  protocol: 2,
  services: ["runner", "scratch", "ssh", "mcp", "home", "http", "ws", "computer", "browser"],
};
