import { SshConnectionInput } from "@velmora/protocol/ssh";
import { type FormErrors, firstMessages } from "./use-validated-form.ts";

/** The form of an SSH connection, as it is typed. */
export interface SshConnectionTexts {
  readonly name: string;
  readonly host: string;
  readonly port: string;
  readonly keyPath: string;
  readonly folder: string;
}

const orNull = (text: string) => text.trim() || null;

/** The connection that the texts describe, or what is wrong with each. */
export function validateSshConnection(texts: SshConnectionTexts): {
  errors: FormErrors;
  input?: SshConnectionInput;
} {
  const port = texts.port.trim();
  const isNumber = /^\d*$/.test(port);
  const { data, error } = SshConnectionInput.safeParse({
    name: texts.name,
    host: texts.host,
    port: port && isNumber ? Number(port) : null,
    keyPath: orNull(texts.keyPath),
    folder: orNull(texts.folder),
  });
  const errors = {
    ...firstMessages(error?.issues ?? []),
    ...(!isNumber && { port: "Use a port number, or leave it empty." }),
  };
  return data && isNumber ? { errors, input: data } : { errors };
}
