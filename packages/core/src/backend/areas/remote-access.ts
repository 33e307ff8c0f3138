import type { Area } from "../area.ts";
import { sshHandlers } from "../handlers/ssh.ts";
import { SshPrompts } from "../ssh-prompts.ts";

/** How this backend reaches other machines for people. */
export interface RemoteAccessServices {
  readonly sshPrompts: SshPrompts;
}

export const remoteAccess: Area = {
  handlers: [sshHandlers],
  build: (services): RemoteAccessServices => ({ sshPrompts: new SshPrompts(services) }),
};
