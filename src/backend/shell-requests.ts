/*
 * Turns messages on a port into promises. Each request takes the next number and waits in a map
 * under it, until `answered` gets the response with that number and settles it. Nothing here
 * listens to the port, so whoever receives the shell's messages must hand the responses over.
 * There is no time limit.
 */
import type { SecretCipher } from "@velmora/core/secrets/secret-store";
import type { Port } from "@velmora/protocol/channel";
import type { FromShell, ShellRequest } from "@velmora/protocol/shell-messages";

type Answer = Extract<FromShell, { kind: "res" }>;
type Params = Readonly<Record<string, unknown>>;

/** Asks the desktop shell for what only it can do. A question waits until the shell answers it. */
export class ShellRequests {
  readonly #shell: Port;
  readonly #waiting = new Map<number, PromiseWithResolvers<unknown>>();
  #lastId = 0;

  constructor(shell: Port) {
    this.#shell = shell;
  }

  /** The operating system's protected storage, which only the shell reaches. */
  readonly cipher: SecretCipher = {
    encrypt: async (value) => {
      // If the shell answers `abc`, the stored text is `ss1:abc`; `decrypt` cuts the prefix off
      // again before it asks.
      const protectedText = await this.#ask((id) => ({ kind: "req", id, op: "encrypt", value }));
      return `${SECRET_PREFIX}${protectedText}`;
    },
    decrypt: async (ciphertext) => {
      if (!ciphertext.startsWith(SECRET_PREFIX)) throw new Error("Unknown secret format");
      const value = ciphertext.slice(SECRET_PREFIX.length);
      return String(await this.#ask((id) => ({ kind: "req", id, op: "decrypt", value })));
    },
  };

  async computer(sessionId: string, method: string, params: Params): Promise<unknown> {
    const op = "computer";
    // The shell answers with JSON text. A refusal or text that doesn't parse rejects the call.
    const json = await this.#ask((id) => ({ kind: "req", id, op, sessionId, method, params }));
    return JSON.parse(String(json));
  }

  async browser(method: string, params: Params): Promise<unknown> {
    const json = await this.#ask((id) => ({ kind: "req", id, op: "browser", method, params }));
    return JSON.parse(String(json));
  }

  answered({ id, ok, value, error }: Answer): void {
    // An unknown id, or one that was answered before, finds no question and changes nothing.
    const question = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (ok) question?.resolve(value);
    else question?.reject(new Error(error));
  }

  #ask(request: (id: number) => ShellRequest): Promise<unknown> {
    const id = ++this.#lastId;
    const question = Promise.withResolvers<unknown>();
    // Stored before the request is posted, so that an answer finds its question however soon it
    // comes.
    this.#waiting.set(id, question);
    this.#shell.post(request(id));
    return question.promise;
  }
}

/** Tells stored secrets that this cipher made from any others. */
const SECRET_PREFIX = "ss1:";
