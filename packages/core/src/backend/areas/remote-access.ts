import { join } from "node:path";
import { SshProbe } from "@velmora/protocol/device-start";
import { z } from "zod";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import { type DeviceSsh, SshAccess } from "../../workspaces/ssh/ssh-access.ts";
import { SshError } from "../../workspaces/ssh/ssh-error.ts";
import type { Area } from "../area.ts";
import { sshHandlers } from "../handlers/ssh.ts";
import type { Services } from "../services.ts";
import { SshPrompts } from "../ssh-prompts.ts";

/** How this backend reaches other machines for people. */
export interface RemoteAccessServices {
  readonly sshPrompts: SshPrompts;
  readonly sshAccess: SshAccess;
}

export const remoteAccess: Area = { build, handlers: [sshHandlers] };

function build(services: Services): RemoteAccessServices {
  const { platform, secrets } = services;
  const sshPrompts = new SshPrompts(services);
  const sshAccess = new SshAccess({
    ssh: platform.env.VELMORA_SSH || "ssh",
    dir: join(platform.dataDir, "ssh"),
    device: deviceSsh(services),
    connections: (userId) => services.prefs.get(userId).ssh.connections,
    secrets,
    prompt: (userId, prompt) => sshPrompts.ask(userId, prompt),
  });
  return { sshPrompts, sshAccess };
}

/** Has the ssh of a person's linked computer do it. */
function deviceSsh(services: Services): DeviceSsh {
  const ask = async <Answer>(schema: z.ZodType<Answer>, ...request: DeviceCall) => {
    try {
      return schema.parse(await services.deviceLinks.request(...request));
    } catch (error) {
      throw error instanceof DeviceLinkError ? new SshError(error.message) : error;
    }
  };
  return {
    probe: (userId, deviceId, connection, answers) =>
      ask(SshProbe, userId, deviceId, { op: "ssh.probe", connection, answers }),
    test: (userId, deviceId, connection, answers) =>
      ask(z.string(), userId, deviceId, { op: "ssh.test", connection, answers }),
  };
}

type DeviceCall = Parameters<Services["deviceLinks"]["request"]>;
