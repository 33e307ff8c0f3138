import { z } from "zod";
import { SshAnswer, SshConnectionInput, SshConnectionView, SshTestResult } from "../../ssh.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";

/** With an id, the saved connection that the values belong to. */
const SshConnectionDraft = SshConnectionInput.extend({ id: z.string().optional() });
const OnHost = z.object({ host: z.string().min(1).max(255) });

export const sshProcedures = {
  "ssh.list": { input: Empty, output: z.array(SshConnectionView) },
  "ssh.save": { input: SshConnectionDraft, output: SshConnectionView },
  "ssh.remove": { input: Id, output: Ok },
  "ssh.forgetPassword": { input: Id, output: Ok },
  "ssh.test": { input: SshConnectionDraft, output: SshTestResult },
  "ssh.answer": { input: SshAnswer, output: Ok },
  /** The folders within one of the host's, by default the home folder. */
  "ssh.browse": {
    input: OnHost.extend({ path: z.string().max(4096).optional() }),
    output: z.object({ path: z.string(), home: z.string(), dirs: z.array(z.string()) }),
  },
  "ssh.mkdir": {
    input: OnHost.extend({
      parent: z.string().min(1).max(4096),
      name: z.string().min(1).max(255),
    }),
    output: z.object({ path: z.string() }),
  },
} satisfies Procedures;
