import type { InspectedRequest } from "@velmora/protocol/usage";
import { cutText } from "../cut-text.ts";
import { Listeners } from "../listeners.ts";
import { messageOf } from "../message-of.ts";
import { redact } from "../providers/redact.ts";
import { newId } from "../store/new-id.ts";

const KEEP = 100;
const MAX_ERROR_BODY = 4_096;
/** How long the caller's answer may wait for the body of an error, which can stall for ever. */
const ERROR_BODY_MS = 250;
/** In the name of a header or query parameter. */
const CREDENTIAL = /auth|token|key|secret|cookie|passw/i;

/** Keeps the newest requests to model providers for admins, as long as that is switched on. */
export class RequestInspector {
  readonly #isOn: () => boolean;
  readonly #now: () => number;
  readonly #requests = new Listeners<InspectedRequest>();
  /** The newest first. */
  #entries: readonly InspectedRequest[] = [];

  constructor(isOn: () => boolean, now: () => number = Date.now) {
    this.#isOn = isOn;
    this.#now = now;
  }

  /** The same `fetch` for its callers: they get its answers and failures unchanged. */
  wrap(inner: typeof fetch): typeof fetch {
    return (input, options) =>
      this.#isOn() ? this.#inspected(inner, input, options) : inner(input, options);
  }

  list(): InspectedRequest[] {
    return [...this.#entries];
  }

  clear(): void {
    this.#entries = [];
  }

  /** Called with each request once it is recorded. */
  onRequest(listener: (request: InspectedRequest) => void): () => void {
    return this.#requests.add(listener);
  }

  async #inspected(
    inner: typeof fetch,
    input: Parameters<typeof fetch>[0],
    options: RequestInit = {},
  ): Promise<Response> {
    const at = this.#now();
    const address = input instanceof Request ? input.url : String(input);
    const headers = new Headers(options.headers);
    const withoutSecrets = (text: string) =>
      redact(text, { headers: credentialsIn(address, headers) });
    const request = {
      id: newId(),
      at,
      method: (options.method ?? "GET").toUpperCase(),
      url: maskedUrl(address),
      requestHeaders: maskedHeaders(headers),
      requestBytes: typeof options.body === "string" ? Buffer.byteLength(options.body) : null,
    };
    const none = { status: null, error: null, errorBody: null };
    try {
      const response = await inner(input, options);
      const ms = this.#now() - at;
      const errorBody = response.ok
        ? null
        : cutText(withoutSecrets(await startOfBody(response.clone())), MAX_ERROR_BODY);
      this.#record({ ...request, ...none, status: response.status, ms, errorBody });
      return response;
    } catch (error) {
      const message = messageOf(error) || String(error);
      const ms = this.#now() - at;
      this.#record({ ...request, ...none, ms, error: withoutSecrets(message) });
      throw error;
    }
  }

  #record(entry: InspectedRequest): void {
    this.#entries = [entry, ...this.#entries].slice(0, KEEP);
    this.#requests.tell(entry);
  }
}

/** Services quote in their errors what they were sent. */
function credentialsIn(address: string, headers: Headers): Record<string, string> {
  const sent = [...headers, ...(URL.parse(address)?.searchParams ?? [])];
  return Object.fromEntries(sent.filter(([name]) => CREDENTIAL.test(name)));
}

function maskedHeaders(headers: Headers): Record<string, string> {
  return Object.fromEntries(
    [...headers].map(([name, value]) => [name, CREDENTIAL.test(name) ? "••••" : value]),
  );
}

function maskedUrl(text: string): string {
  const url = URL.parse(text);
  if (!url) return text;
  for (const name of new Set(url.searchParams.keys())) {
    if (CREDENTIAL.test(name)) url.searchParams.set(name, "redacted");
  }
  url.username = "";
  url.password = "";
  return url.href;
}

/** What arrives of the text in good time; nothing when it can't be read. */
async function startOfBody({ body }: Response): Promise<string> {
  if (!body) return "";
  const reader = body.getReader();
  // Nobody may wait for this: it ends only when the caller is done with their copy too.
  const stop = () => void reader.cancel().catch(() => {});
  const timer = setTimeout(stop, ERROR_BODY_MS);
  const decoder = new TextDecoder();
  let text = "";
  try {
    while (text.length < MAX_ERROR_BODY) {
      const { done, value } = await reader.read();
      if (done) break;
      text += decoder.decode(value, { stream: true });
    }
  } catch {
    // The caller meets the same failure in their own copy.
  }
  clearTimeout(timer);
  stop();
  return text;
}
