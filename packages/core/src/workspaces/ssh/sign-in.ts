import { randomUUID } from "node:crypto";
import type { SshAnswers, SshProbe } from "@velmora/protocol/device-start";
import type { SshAnswer, SshConnection, SshPrompt } from "@velmora/protocol/ssh";
import { HostPasswords } from "./host-passwords.ts";
import { SshError } from "./ssh-error.ts";
import { changedKeyMessage, failureMessage, isKeyRefused } from "./ssh-failures.ts";
import {
  classifyPrompt,
  type HostKeyQuestion,
  isKeyPassphrase,
  NO_FINGERPRINT,
  type PasswordQuestion,
  type SshQuestion,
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
  let savedText = await saved?.get();
  const given = new HostPasswords(connection.host, savedText);
  let answers: SshAnswers = { trust: false, ...given.answers };
  let acceptedKey: string | undefined;
  /** Many hosts ask for passwords that they never accept, and let people in by their key alone. */
  let wasPasswordAsked = false;

  for (let round = 1; round <= MAX_ROUNDS + given.others; round++) {
    const { code, stderr, prompts } = await deps.probe(answers);
    if (code === 0) {
      const { text } = given;
      if (text !== undefined && text !== savedText) await saved?.set(text);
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

    const passwords = refused(questions, given);
    const question =
      passwords.find(({ prompt }) => !isKeyPassphrase(prompt) && !given.for(prompt)) ??
      passwords.find(({ prompt }) => isKeyPassphrase(prompt) === wasPasswordAsked) ??
      passwords[0];
    if (!question) throw new SshError(failureMessage(connection, stderr, code));
    const isKeyLocked = passwords.some(({ prompt }) => isKeyPassphrase(prompt));
    const before = given.for(question.prompt);
    if (isKeyLocked && before?.wasSaved && !answers.passphrase) {
      // What is saved may be this key's passphrase, which the script hasn't offered yet.
      answers = { ...answers, passphrase: true };
      continue;
    }

    const isPassphrase = isKeyPassphrase(question.prompt);
    wasPasswordAsked = !isPassphrase;
    const answer = await deps.prompt({
      id: randomUUID(),
      kind: "password",
      connection: connection.name,
      host: given.hostOf(question.prompt) || connection.host,
      prompt: question.prompt,
      retry: before !== undefined,
      canSave: question.canSave && saved !== null,
    });
    if (!answer.password) {
      throw new SshError("No password was given, so Velmora didn’t connect.");
    }
    given.answered(question.prompt, answer.password, question.canSave && answer.save === true);
    if (before?.wasSaved && !answer.save) {
      savedText = given.text;
      if (savedText === undefined) saved?.delete();
      else await saved?.set(savedText);
    }
    answers = { ...answers, ...given.answers };
    if (isPassphrase) answers = { ...answers, passphrase: true };
  }
  throw new SshError(`Couldn't sign in to ${connection.name}.`);
}

/** The questions whose answers may have been wrong: a host that let us on to the next has accepted its own. */
function refused(questions: readonly SshQuestion[], given: HostPasswords): PasswordQuestion[] {
  const passwords = questions.filter((question) => question.kind === "password");
  const named = passwords.map(({ prompt }) => given.hostOf(prompt)).filter((host) => host !== "");
  return passwords.filter(({ prompt }) => ["", named.at(-1)].includes(given.hostOf(prompt)));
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
