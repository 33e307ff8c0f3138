/*
 * Connects the side panels of one browser to the backend and carries messages both ways. A record
 * from the browser enters through `handle`, which opens, closes, reveals or hands a message on;
 * whatever goes back leaves through the one `send` callback, marked with the panel's id. The map
 * from id to link is the shared state, and a panel has to be opened before its messages get
 * anywhere. An id can be opened anew while something is still pending, so later steps compare
 * their own link with the map's before they act.
 */
import { isRecord, str } from "@velmora/core/loose-values";
import { messageOf } from "@velmora/core/message-of";
import { PANEL_BLOB_METHOD } from "@velmora/protocol/browser";
import { answerPanelBlob } from "./panel-blob.ts";
import { panelGate } from "./panel-gate.ts";
import type { PanelLink, PanelShell } from "./panel-link.ts";

const MOST_PANELS = 20;
const MOST_ID_CHARS = 100;
/** Browsers refuse longer messages from a host. */
const PART_CHARS = 120_000;

type Fields = Readonly<Record<string, unknown>>;

/** The side panels of one browser: each is one more client of the backend, behind a gate. */
export class PanelRelay {
  readonly #shell: PanelShell;
  readonly #send: (panel: Fields) => void;
  readonly #links = new Map<string, PanelLink>();

  constructor(shell: PanelShell, send: (panel: Fields) => void) {
    this.#shell = shell;
    this.#send = send;
  }

  async handle(panel: Fields): Promise<void> {
    // Ids are cut at 100 characters, so two that differ only after that count as one panel.
    const id = (str(panel.id) ?? "").slice(0, MOST_ID_CHARS);
    if (id === "") return;
    // The first field that applies wins: a record with both `open` and `message` only opens.
    if (panel.open) await this.#open(id);
    else if (panel.close) this.#close(id);
    else if (isRecord(panel.reveal)) this.#reveal(panel.reveal);
    else if (panel.message !== undefined) await this.#message(id, panel.message);
  }

  /** For when the browser is gone. */
  closeAll(): void {
    for (const id of [...this.#links.keys()]) this.#close(id);
  }

  async #open(id: string): Promise<void> {
    // Opening an id again replaces its link. Closing the old one first also frees its place, so a
    // reopened panel isn't refused at the limit of 20.
    this.#close(id);
    if (this.#links.size >= MOST_PANELS) {
      this.#closed(id, "Too many Velmora panels are open in this browser.");
      return;
    }
    let link: PanelLink | string;
    try {
      link = this.#shell.openPanel(
        (message) => this.#deliver(id, message),
        () => {
          // A link that was closed or replaced is no longer the one in the map, so its end must
          // not close its successor.
          if (this.#links.get(id) !== link) return;
          this.#links.delete(id);
          this.#closed(id);
        },
      );
    } catch (error) {
      link = messageOf(error);
    }
    if (typeof link === "string") {
      this.#closed(id, link);
      return;
    }
    // Stored before the wait below, so that a message that comes meanwhile already finds its link.
    this.#links.set(id, link);
    const artifacts = await this.#shell.artifactBase().catch(() => null);
    // The panel may have been closed or opened anew meanwhile.
    if (this.#links.get(id) !== link) return;
    this.#send({ id, opened: true, ...(artifacts !== null && { artifacts }) });
  }

  #close(id: string): void {
    const link = this.#links.get(id);
    // Removed before `close` is called: if closing sets off the `ended` callback, that finds no
    // entry and reports nothing.
    this.#links.delete(id);
    link?.close();
  }

  /**
   * A name that fails the check is left out, and the app still comes forward.
   */
  #reveal({ session, settings }: Fields): void {
    this.#shell.reveal({
      ...(isName(session, 100) && { session }),
      ...(isName(settings, 60) && { settings }),
    });
  }

  async #message(id: string, message: unknown): Promise<void> {
    const link = this.#links.get(id);
    if (!link) {
      this.#closed(id);
      return;
    }
    if (isRecord(message) && message.method === PANEL_BLOB_METHOD) {
      const answer = await answerPanelBlob(message, (sha256) => this.#shell.readBlob(sha256));
      // Reading the file takes time, so the answer goes out only if the link that asked is still
      // the current one.
      if (this.#links.get(id) === link) this.#deliver(id, answer);
      return;
    }
    // Any verdict but "pass" and "drop" is itself the reply, which goes back to the panel in place
    // of the backend's.
    const verdict = panelGate(message);
    if (verdict === "pass") link.post(message);
    else if (verdict !== "drop") this.#send({ id, message: verdict });
  }

  #deliver(id: string, message: unknown): void {
    const text = JSON.stringify(message);
    if (text.length <= PART_CHARS) {
      this.#send({ id, message });
      return;
    }
    // A text of 250,000 characters goes as parts of 120,000, 120,000 and 10,000, the third with
    // `last`. A cut can fall anywhere, so the parts have to be joined in order before they are
    // parsed.
    for (let from = 0; from < text.length; from += PART_CHARS) {
      const part = text.slice(from, from + PART_CHARS);
      this.#send({ id, part, ...(from + PART_CHARS >= text.length && { last: true }) });
    }
  }

  #closed(id: string, problem?: string): void {
    this.#send({ id, closed: true, ...(problem !== undefined && { problem }) });
  }
}

const isName = (value: unknown, mostChars: number): value is string =>
  typeof value === "string" && value.length <= mostChars && /^[\w-]+$/.test(value);
