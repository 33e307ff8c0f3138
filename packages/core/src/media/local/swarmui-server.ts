/*
 * Talks to one SwarmUI server over HTTP: sessions, calls, errors and the fetching of results.
 * Ordinary calls share one session, which is made at the first need and replaced once when the
 * server has forgotten it. Jobs take a session of their own from newSession and send their bodies
 * through post or a socket. Both ways pass their answers through checked, which turns a lost
 * session into SessionGone, so that callers can tell it from other errors and try again.
 */
import { parseJson, rec, str } from "../../loose-values.ts";
import { mergedHeaders } from "../../providers/http/provider-request.ts";
import {
  classifyError,
  extractErrorMessage,
  ProviderHttpError,
} from "../../providers/provider-errors.ts";
import type { ImageAdapterDeps, ImageInstance } from "../media-adapter.ts";
import { bytesOfDataUrl } from "../requests/result-bytes.ts";

type Answer = Readonly<Record<string, unknown>>;

/** The server doesn't know the session any more: it was restarted, or waited too long. */
export class SessionGone extends Error {
  override readonly name = "SessionGone";
}

/** One SwarmUI server, which answers only within sessions. */
export class SwarmServer {
  readonly instance: ImageInstance;
  readonly #fetch: ImageAdapterDeps["fetch"];
  /** For everything but jobs. */
  #shared: Promise<string> | undefined;

  constructor(instance: ImageInstance, { fetch }: Pick<ImageAdapterDeps, "fetch">) {
    this.instance = instance;
    this.#fetch = fetch;
  }

  /** In the shared session. */
  async call(route: string, body: object, signal?: AbortSignal): Promise<Answer> {
    // The promise itself is kept, not its value, so that it can be compared with the shared one
    // after a failure.
    const session = this.#sharedSession(signal);
    try {
      return await this.post(route, { ...body, session_id: await session }, signal);
    } catch (cause) {
      // Only a lost session is worth a second try. That try is outside the block, so a second
      // SessionGone reaches the caller.
      if (!(cause instanceof SessionGone)) throw cause;
    }
    // Another call may have made a new one already.
    if (this.#shared === session) this.#shared = undefined;
    return this.post(route, { ...body, session_id: await this.#sharedSession(signal) }, signal);
  }

  #sharedSession(signal?: AbortSignal): Promise<string> {
    // Calls that come while a session is being made wait for the same promise and don't open more.
    if (this.#shared) return this.#shared;
    const session = this.newSession(signal);
    this.#shared = session;
    // A failed session is forgotten, or each later call would get the same old error. The
    // comparison spares a newer session that has taken its place.
    session.catch(() => {
      if (this.#shared === session) this.#shared = undefined;
    });
    return session;
  }

  /**
   * Always asks the server and leaves the shared session alone.
   */
  async newSession(signal?: AbortSignal): Promise<string> {
    const session = str((await this.post("GetNewSession", {}, signal)).session_id);
    if (!session) throw new Error(`${this.instance.name} didn't give a session.`);
    return session;
  }

  async post(route: string, body: object, signal?: AbortSignal): Promise<Answer> {
    const response = await this.send(route, body, signal);
    const text = await response.text();
    // Checked before the status is looked at, so that a lost session is recognized even in an
    // answer with an error status.
    const answer = this.checked(rec(parseJson(text)));
    if (response.ok) return answer;
    const detail = extractErrorMessage(text) || response.statusText;
    throw new ProviderHttpError(classifyError(this.instance, response.status, "", detail));
  }

  /**
   * Gives the bare response without judging its status or text; post does that.
   */
  send(route: string, body: object, signal?: AbortSignal): Promise<Response> {
    return this.#fetch(`${this.instance.baseUrl}/API/${route}`, {
      method: "POST",
      headers: this.#headers({ "content-type": "application/json" }),
      body: JSON.stringify(body),
      signal,
    });
  }

  /** Throws what an answer or a message tells of an error. */
  checked(answer: Answer): Answer {
    const error = str(answer.error);
    // Comes before the general error, which would hide that a new session can help.
    if (answer.error_id === "invalid_session_id") throw new SessionGone(error);
    if (error) throw new Error(`${this.instance.name}: ${error}`);
    return answer;
  }

  /** @param path of a result, or the result itself as a data URL */
  async file(path: string, signal: AbortSignal): Promise<Uint8Array<ArrayBuffer>> {
    // A result that came as a data URL needs no request.
    const sent = bytesOfDataUrl(path);
    if (sent) return sent;
    // The parts are encoded one by one to keep the slashes: "View/a b.png" becomes
    // "View/a%20b.png".
    const url = `${this.instance.baseUrl}/${path.split("/").map(encodeURIComponent).join("/")}`;
    const response = await this.#fetch(url, { headers: this.#headers(), signal });
    if (!response.ok) throw new Error(`Fetching the image failed (${response.status}).`);
    return new Uint8Array(await response.arrayBuffer());
  }

  #headers(own: Readonly<Record<string, string>> = {}): Record<string, string> {
    const { headers, apiKey } = this.instance;
    return mergedHeaders(own, headers, apiKey ? { cookie: `swarm_token=${apiKey}` } : {});
  }
}
