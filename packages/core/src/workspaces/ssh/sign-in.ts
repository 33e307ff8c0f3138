import { randomUUID } from "node:crypto";
import type { SshAnswers, SshProbe } from "@velmora/protocol/device-start";
import type { SshAnswer, SshConnection, SshPrompt } from "@velmora/protocol/ssh";
import { SshError } from "./ssh-error.ts";
import { changedKeyMessage, failureMessage, isKeyRefused } from "./ssh-failures.ts";
import {
  classifyPrompt,
  type HostKeyQuestion,
  isKeyPassphrase,
  NO_FINGERPRINT,
} from "./ssh-question.ts";

const MAX_ROUNDS = 5;

export interface SignInDeps {
  probe(answers: SshAnswers): Promise<SshProbe>;
  prompt(prompt: SshPrompt): Promise<SshAnswer>;
  /** Where this connection's password is kept; null when it isn't a saved connection. */
  readonly saved: SavedPassword | null;
}

export interface SavedPassword {
  get(): Promise<string | undefined>;
  set(password: string): Promise<unknown>;
  delete(): void;
}

/**
 * Tries to get through to a host, puts what ssh asks to the person, and tries again with the answer,
 * until it works. Returns the answers that did.
 */
export async function signIn(connection: SshConnection, deps: SignInDeps): Promise<SshAnswers> {
  const { saved } = deps;
  const savedPassword = await saved?.get();
  let answers: SshAnswers = { trust: false, password: savedPassword };
  let acceptedKey: string | undefined;
  let keeps = false;
  /** Many hosts ask for passwords that they never accept, and let people in by their key alone. */
  let wasPasswordAsked = false;

  for (let round = 1; round <= MAX_ROUNDS; round++) {
    const { code, stderr, prompts } = await deps.probe(answers);
    const { password } = answers;
    if (code === 0) {
      if (keeps && password) await saved?.set(password);
      return answers;
    }

    const questions = prompts.map(classifyPrompt);
    const hostKey = questions
      .filter((question) => question.kind === "hostkey")
      .find(({ fingerprint }) => fingerprint !== acceptedKey);
    if (!hostKey && isKeyRefused(stderr)) {
      throw new SshError(changedKeyMessage(connection, stderr));
    }
    if (hostKey) {
      await askForTrust(connection, hostKey, deps);
      acceptedKey = hostKey.fingerprint;
      const fingerprint = acceptedKey === NO_FINGERPRINT ? undefined : acceptedKey;
      answers = { ...answers, trust: true, fingerprint };
      continue;
    }

    const passwords = questions.filter((question) => question.kind === "password");
    const question =
      passwords.find(({ prompt }) => isKeyPassphrase(prompt) === wasPasswordAsked) ?? passwords[0];
    if (!question) throw new SshError(failureMessage(connection, stderr, code));
    const wasSaved = password !== undefined && password === savedPassword;
    const isKeyLocked = passwords.some(({ prompt }) => isKeyPassphrase(prompt));
    if (isKeyLocked && wasSaved && !answers.passphrase) {
      // What is saved may be this key's passphrase, which the script hasn't offered yet.
      answers = { ...answers, passphrase: true };
      continue;
    }

    const passphrase = isKeyPassphrase(question.prompt);
    wasPasswordAsked = !passphrase;
    const answer = await deps.prompt({
      id: randomUUID(),
      kind: "password",
      connection: connection.name,
      host: connection.host,
      prompt: question.prompt,
      retry: password !== undefined,
      canSave: question.canSave && saved !== null,
    });
    if (!answer.password) {
      throw new SshError("No password was given, so Velmora didn’t connect.");
    }
    keeps = question.canSave && answer.save === true;
    if (wasSaved && !keeps) saved?.delete();
    answers = { ...answers, password: answer.password, passphrase: passphrase || undefined };
  }
  throw new SshError(`Couldn't sign in to ${connection.name}.`);
}

async function askForTrust(
  { name }: SshConnection,
  { host, keyType, fingerprint }: HostKeyQuestion,
  { prompt }: SignInDeps,
): Promise<void> {
  const question = { connection: name, host, keyType, fingerprint };
  const { accept } = await prompt({ id: randomUUID(), kind: "hostkey", ...question });
  if (accept) return;
  throw new SshError(`${name}'s host key wasn't trusted, so Velmora didn't connect.`);
}
