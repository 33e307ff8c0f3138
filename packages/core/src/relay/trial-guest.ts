import { vi } from "vitest";
import { FrameType, handshakeFrame } from "./frames.ts";
import { writeChunk } from "./messages/chunks.ts";
import { HandshakeState } from "./noise/handshake-state.ts";
import { generateStaticKey } from "./noise/static-key.ts";
import { TransportSession } from "./noise/transport-session.ts";
import { RelayLink } from "./relay-link.ts";
import { roomPrologue, socketUrl } from "./relay-protocol.ts";
import { DEFAULT_TIMING } from "./relay-timing.ts";

const none = new Uint8Array();

/** A guest that does each step of a handshake only when told to, and may do it wrong. */
export class TrialGuest {
  /** The frames that came and that nobody waited for yet. */
  readonly got: Uint8Array[] = [];
  closeCode: number | null = null;
  readonly #link: Promise<RelayLink>;
  readonly #roomId: string;

  constructor(relayUrl: string, roomId: string) {
    this.#roomId = roomId;
    this.#link = RelayLink.open(socketUrl(relayUrl, roomId, "guest"), DEFAULT_TIMING, {
      opened() {},
      text() {},
      binary: (_link, frame) => {
        this.got.push(frame);
      },
      closed: (_link, code) => {
        this.closeCode = code;
      },
    });
  }

  async send(...frames: readonly Uint8Array[]): Promise<void> {
    const link = await this.#link;
    for (const frame of frames) await link.send(frame);
  }

  /** Sends the first message of a handshake, whatever comes of it. */
  async knock(attempt: number, psk: Uint8Array): Promise<HandshakeState> {
    const prologue = roomPrologue(this.#roomId);
    const staticKey = generateStaticKey();
    const handshake = new HandshakeState({ initiator: true, staticKey, psk, prologue });
    const message = handshake.writeMessage();
    await this.send(handshakeFrame(none, FrameType.hello1, { attempt, message }));
    return handshake;
  }

  /** The same, and reads the host's answer. */
  async begin(attempt: number, psk: Uint8Array): Promise<HandshakeState> {
    const handshake = await this.knock(attempt, psk);
    handshake.readMessage((await this.next(FrameType.hello2)).subarray(5));
    return handshake;
  }

  /** Sends the last message, and answers the session that it makes. */
  async finish(
    attempt: number,
    handshake: HandshakeState,
    hello: unknown = { name: "Ada", version: "1" },
  ): Promise<TransportSession> {
    const message = handshake.writeMessage(Buffer.from(JSON.stringify(hello)));
    await this.send(handshakeFrame(none, FrameType.hello3, { attempt, message }));
    return new TransportSession(handshake.split());
  }

  async say(session: TransportSession, message: unknown): Promise<void> {
    const data = Buffer.from(JSON.stringify(message));
    const chunk = writeChunk({ compressed: false, id: 1, index: 0, count: 1, data });
    await this.send(session.sealData(none, chunk));
  }

  /** Waits for a frame of this type, and forgets those before it. */
  next(type: number): Promise<Uint8Array> {
    return vi.waitFor(
      () => {
        const index = this.got.findIndex((frame) => frame[0] === type);
        const frame = this.got[index];
        if (!frame) throw new Error(`No frame of type ${type} came.`);
        this.got.splice(0, index + 1);
        return frame;
      },
      { interval: 2 },
    );
  }
}
