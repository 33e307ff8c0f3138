/*
 * Listens to raw input events on the root window between `begin` and `end`, and reports those that
 * the agent didn't cause. `Input.own` says at each event what the agent is doing just then.
 * Holding Esc for a second makes `Input` refuse everything until it is resumed.
 */
import type { EscPhase } from "../overlay/overlay-control.ts";
import type { XServer } from "../x11/x-server.ts";
import type { Input } from "./input.ts";

interface XInput {
  readonly AllMasterDevices: number;
  readonly EventType: Readonly<Record<string, number>>;
  XISelectEvents(window: number, masks: { deviceId: number; mask: readonly string[] | 0 }): void;
}

const HOLD_MS = 1000;
const EVENTS = ["RawKeyPress", "RawKeyRelease", "RawButtonPress", "RawMotion"];

export interface WatchListener {
  esc(phase: EscPhase): void;
  used(kind: "key" | "click" | "scroll" | "move"): void;
}

/** Sees what the person does with their mouse and keyboard, while the agent has them too. */
export class PersonWatch {
  readonly #server: XServer;
  readonly #devices: XInput;
  readonly #input: Input;
  readonly #listener: WatchListener;
  readonly #escape: number;
  /**
   * The running countdown of a held Esc, or null when there is none.
   */
  #held: NodeJS.Timeout | null = null;

  private constructor(
    server: XServer,
    devices: XInput,
    input: Input,
    listener: WatchListener,
    escapeCode: number,
  ) {
    this.#server = server;
    this.#devices = devices;
    this.#input = input;
    this.#listener = listener;
    this.#escape = escapeCode;
    server.onEvent((event) => this.#happened(event));
  }

  static async open(
    server: XServer,
    input: Input,
    listener: WatchListener,
    escapeCode: number,
  ): Promise<PersonWatch> {
    const devices = await server.extension<XInput>("xinput");
    return new PersonWatch(server, devices, input, listener, escapeCode);
  }

  async begin(): Promise<void> {
    this.#select(EVENTS);
    await this.#server.sync();
  }

  end(): void {
    // A mask of 0 selects no events, so a release after this would go unseen. The countdown
    // therefore has to be ended here too.
    this.#select(0);
    this.#released();
  }

  #select(mask: readonly string[] | 0): void {
    const { root } = this.#server;
    this.#devices.XISelectEvents(root, { deviceId: this.#devices.AllMasterDevices, mask });
  }

  #happened({ evtype, detail }: Readonly<Record<string, unknown>>): void {
    const { own } = this.#input;
    const { EventType } = this.#devices;
    const isEscape = detail === this.#escape && !own.escape;
    switch (evtype) {
      case EventType.RawKeyPress:
        if (isEscape) this.#pressed();
        // The person's Esc counts even while the agent types. Other keys can't be told apart then
        // and are passed over.
        if (isEscape || !own.keys) this.#listener.used("key");
        break;
      case EventType.RawKeyRelease:
        // After a full hold the countdown is null, so letting go sends no "up" after "stopped".
        if (isEscape && this.#held) {
          this.#released();
          this.#listener.esc("up");
        }
        break;
      case EventType.RawButtonPress:
        // Wheels press buttons from 4 up.
        if (!own.buttons) this.#listener.used(Number(detail) > 3 ? "scroll" : "click");
        break;
      case EventType.RawMotion:
        if (!own.buttons) this.#listener.used("move");
    }
  }

  #pressed(): void {
    // A key that is held down may be told again and again.
    if (this.#held) return;
    this.#listener.esc("down");
    this.#held = setTimeout(() => {
      this.#held = null;
      // Not awaited, but the refusal is set before its first wait, so it holds already when the
      // listener hears "stopped".
      void this.#input.refuse();
      this.#listener.esc("stopped");
    }, HOLD_MS);
  }

  #released(): void {
    if (this.#held) clearTimeout(this.#held);
    this.#held = null;
  }
}
