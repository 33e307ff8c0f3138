/*
 * Builds the ways to reach other machines: ssh with its prompts to people, GitHub sign-in, and
 * codespaces on top of that sign-in. Questions that ssh asks are passed to the person concerned.
 * For a person's linked computer, ssh work is sent as a request over the device link, and its
 * answer is checked against a schema before use. Connections and the GitHub client id are looked
 * up when needed, so changes apply without a restart.
 */
import { join } from "node:path";
import type { DeviceRequest } from "@velmora/protocol/device-request";
import { SshProbe } from "@velmora/protocol/device-start";
import { z } from "zod";
import { Codespaces } from "../../cloud/codespaces.ts";
import { GitHub } from "../../cloud/github.ts";
import { DeviceLinkError } from "../../workspaces/device-link-error.ts";
import { type DeviceSsh, SshAccess } from "../../workspaces/ssh/ssh-access.ts";
import { SshError } from "../../workspaces/ssh/ssh-error.ts";
import type { Area } from "../area.ts";
import { codespaceHandlers } from "../handlers/codespaces.ts";
import { githubHandlers } from "../handlers/github.ts";
import { sshHandlers } from "../handlers/ssh.ts";
import type { Services } from "../services.ts";
import { SshPrompts } from "../ssh-prompts.ts";

/** ssh itself gives up within half of it. */
const DEVICE_ANSWER_MS = 60_000;

/** How this backend reaches other machines for people. */
export interface RemoteAccessServices {
  readonly sshPrompts: SshPrompts;
  readonly sshAccess: SshAccess;
  readonly github: GitHub;
  readonly codespaces: Codespaces;
}

export const remoteAccess: Area = {
  build,
  handlers: [sshHandlers, githubHandlers, codespaceHandlers],
};

function build(services: Services): RemoteAccessServices {
  const { platform, secrets, settings, fetch } = services;
  const { VELMORA_SSH, VELMORA_GH } = platform.env;
  const sshPrompts = new SshPrompts(services);
  // The environment may name another ssh program; an empty value counts as none and leaves the
  // usual "ssh".
  const sshAccess = new SshAccess({
    ssh: VELMORA_SSH || "ssh",
    dir: join(platform.dataDir, "ssh"),
    device: deviceSsh(services),
    connections: (userId) => services.prefs.get(userId).ssh.connections,
    secrets,
    // Prompts carry the user's id, so the question reaches the one whose connection is being
    // opened.
    prompt: (userId, prompt) => sshPrompts.ask(userId, prompt),
  });
  // A function, because an admin may enter the client id while the backend runs. Null stands for
  // none set.
  const clientId = () => settings.effective.cloud.github.clientId ?? null;
  const github = new GitHub({ fetch, secrets, clientId });
  const codespaces = new Codespaces({ fetch, github, gh: VELMORA_GH || "gh" });
  return { sshPrompts, sshAccess, github, codespaces };
}

/** Has the ssh of a person's linked computer do it. */
function deviceSsh(services: Services): DeviceSsh {
  // Common path of both requests: send, wait up to 60,000 ms, then check the answer. The schema
  // fixes the return type, so a device that answers in another form causes an error here and not
  // later in the caller.
  const ask = async <Answer>(
    schema: z.ZodType<Answer>,
    userId: string,
    deviceId: string,
    request: DeviceRequest,
  ) => {
    // Taken from services at the time of the request, so the links may be built after this area.
    const { deviceLinks } = services;
    try {
      return schema.parse(await deviceLinks.request(userId, deviceId, request, DEVICE_ANSWER_MS));
    } catch (error) {
      // Failures of the link become ssh errors with the same message, the kind that callers of ssh
      // deal with. Others, such as an answer that fails the schema, pass unchanged.
      throw error instanceof DeviceLinkError ? new SshError(error.message) : error;
    }
  };
  return {
    // The answers travel along in the request, since the prompts can't be shown from that
    // computer's ssh directly.
    probe: (userId, deviceId, connection, answers) =>
      ask(SshProbe, userId, deviceId, { op: "ssh.probe", connection, answers }),
    test: (userId, deviceId, connection, answers) =>
      ask(z.string(), userId, deviceId, { op: "ssh.test", connection, answers }),
  };
}
