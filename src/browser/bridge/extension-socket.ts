/*
 * Speaks JSON, one message a line, with one connected extension. Text passes from #received, which
 * limits an unfinished line, through the splitter to #heard, which wants the token first, and then
 * to #handle, which tells messages apart by their fields. Calls go out under an id and wait in
 * #calls until an answer, the timeout or the end of the connection settles them. The owner hears
 * of the connection through onHello, at most once, and onClose.
 */
import { timingSafeEqual } from "node:crypto";
import type { Socket } from "node:net";
import { after } from "@velmora/core/after";
import type { Clock } from "@velmora/core/clock";
import { LineSplitter } from "@velmora/core/line-splitter";
import { isRecord, num, parseJson, rec, str } from "@velmora/core/loose-values";
import type { PanelShell } from "../panel/panel-link.ts";
import { PanelRelay } from "../panel/panel-relay.ts";

const MOST_OPEN_CHARS = 64 * 1024 * 1024;

/** What the extension says of itself and its browser. */
export interface BrowserHello {
  readonly browser: string;
  readonly extensionVersion: string;
  readonly protocol: number;
  readonly input: "trusted" | "page";
  /** Of this install of the extension. */
  readonly installId?: string;
}

export interface SocketNeeds {
  readonly token: string;
  readonly panels: PanelShell;
  readonly clock: Pick<Clock, "now" | "sleep">;
  /** Numbers the calls of all sockets. */
  readonly nextId: () => number;
  readonly onHello: (socket: ExtensionSocket, hello: BrowserHello) => void;
  readonly onClose: (socket: ExtensionSocket) => void;
}

interface Call {
  readonly answer: PromiseWithResolvers<unknown>;
  readonly stopWaiting: () => void;
}

/** One connection of the extension, through the host that its browser started. */
export class ExtensionSocket {
  readonly #socket: Socket;
  readonly #needs: SocketNeeds;
  readonly #panels: PanelRelay;
  readonly #calls = new Map<number, Call>();
  readonly #lines = new LineSplitter((line) => this.#heard(line));
  #openChars = 0;
  #isTrusted = false;
  #hello: BrowserHello | null = null;
  #usedAt = 0;

  constructor(socket: Socket, needs: SocketNeeds) {
    this.#socket = socket;
    this.#needs = needs;
    this.#panels = new PanelRelay(needs.panels, (panel) => this.write({ panel }));
    socket.setEncoding("utf8").on("data", (text: string) => this.#received(text));
    socket.on("error", () => socket.destroy());
    socket.on("close", () => this.#closed());
  }

  /** Null before it has introduced itself. */
  get hello(): BrowserHello | null {
    return this.#hello;
  }

  /** When the person last turned to this browser. */
  get usedAt(): number {
    return this.#usedAt;
  }

  write(line: Readonly<Record<string, unknown>>): void {
    if (this.#socket.writable) this.#socket.write(`${JSON.stringify(line)}\n`);
  }

  async call(method: string, params: unknown, timeoutMs: number): Promise<unknown> {
    const id = this.#needs.nextId();
    const answer = Promise.withResolvers<unknown>();
    // Whoever settles a call first takes it out of #calls, so an answer that comes after the
    // timeout finds nothing and is ignored.
    const stopWaiting = after(this.#needs.clock, timeoutMs, () => {
      this.#calls.delete(id);
      const seconds = Math.round(timeoutMs / 1000);
      answer.reject(new Error(`The browser didn't answer ${method} within ${seconds} seconds.`));
    });
    this.#calls.set(id, { answer, stopWaiting });
    this.write({ id, method, params });
    return await answer.promise;
  }

  end(): void {
    this.#socket.destroy();
  }

  #received(text: string): void {
    const lineEnd = text.lastIndexOf("\n");
    // Counts what follows the last line end: "ab\ncd" leaves 2, and "ef" after it makes 4. It is
    // checked before the push, so the splitter isn't given more of an open line than the limit.
    this.#openChars = lineEnd < 0 ? this.#openChars + text.length : text.length - lineEnd - 1;
    if (this.#openChars > MOST_OPEN_CHARS) this.end();
    else this.#lines.push(text);
  }

  #heard(line: string): void {
    // One piece of text can hold several lines, and those after the one that ended the connection
    // must not count.
    if (this.#socket.destroyed) return;
    const message = parseJson(line);
    if (message === undefined) {
      this.end();
    } else if (!this.#isTrusted) {
      // A missing auth becomes the text "undefined", which doesn't match the bridge's 64 hex
      // digits. The line serves for this alone: its other fields are not looked at.
      this.#isTrusted = isSame(String(rec(message).auth), this.#needs.token);
      if (!this.#isTrusted) this.end();
    } else if (isRecord(message)) {
      this.#handle(message);
    }
  }

  #handle(message: Readonly<Record<string, unknown>>): void {
    // The order matters: whatever is no hello, focus or panel message is taken for an answer to a
    // call.
    if (message.hello !== undefined) this.#introduced(rec(message.hello));
    else if (message.focus === true) this.#usedAt = this.#needs.clock.now();
    else if (isRecord(message.panel)) void this.#panels.handle(message.panel);
    else this.#answered(message);
  }

  #introduced({ browser, extensionVersion, protocol, input, installId }: Record<string, unknown>) {
    // A second hello is ignored, or the owner would add the same browser twice.
    if (this.#hello) return;
    const id = str(installId) ?? "";
    // Set before onHello, so that a browser counts as just used when it is added.
    this.#usedAt = this.#needs.clock.now();
    // Missing fields get values that keep the hello whole. A missing protocol becomes 0, which
    // BrowserChoice doesn't count as usable, and an installId of another form is left out.
    this.#hello = {
      browser: str(browser) || "Chromium",
      extensionVersion: str(extensionVersion) || "?",
      protocol: num(protocol) ?? 0,
      input: input === "page" ? "page" : "trusted",
      ...(/^[\da-f-]{36}$/i.test(id) && { installId: id }),
    };
    this.#needs.onHello(this, this.#hello);
  }

  #answered({ id, result, error }: Readonly<Record<string, unknown>>): void {
    // Number lets "7" find call 7. A missing id becomes NaN and finds nothing.
    const call = this.#calls.get(Number(id));
    if (!call) return;
    this.#calls.delete(Number(id));
    call.stopWaiting();
    if (typeof error === "string") call.answer.reject(new Error(error));
    else call.answer.resolve(result);
  }

  #closed(): void {
    this.#panels.closeAll();
    // Nobody can answer these any more, so they fail at once instead of waiting for their
    // timeouts.
    for (const { answer, stopWaiting } of this.#calls.values()) {
      stopWaiting();
      answer.reject(new Error("The browser closed its connection to Velmora."));
    }
    this.#calls.clear();
    this.#needs.onClose(this);
  }
}

function isSame(given: string, token: string): boolean {
  // timingSafeEqual throws on unequal lengths, so these are compared first, in bytes rather than
  // characters.
  const [a, b] = [Buffer.from(given), Buffer.from(token)];
  return a.length === b.length && timingSafeEqual(a, b);
}
