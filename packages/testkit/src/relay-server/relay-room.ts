import { randomBytes } from "node:crypto";
import type { RawData, WebSocket } from "ws";
import type { RelayLimits } from "./relay-limits.ts";

/** Between a guest's slot and the host, without the slot byte. */
export interface RelayFrame {
  readonly slot: number;
  readonly from: "host" | "guest";
  readonly bytes: Buffer;
}

/** What lasts of a room when the relay starts again. */
export interface KeptRoom {
  readonly id: string;
  readonly hostToken: string;
  /** When it ends unless its host comes; null while they are there. */
  readonly endsAt: number | null;
}

export interface RoomBehaviour {
  readonly limits: RelayLimits;
  /** What arrives for a frame: itself, nothing, or others. */
  readonly carry: (frame: RelayFrame) => readonly Buffer[];
  /** Whether clients hear anything at all. */
  readonly isMute: () => boolean;
  /** The host came or went. */
  readonly changed: () => void;
}

const CLOSE = {
  tooBig: 1009,
  replaced: 4000,
  protocol: 4001,
  idle: 4002,
  roomClosed: 4004,
  overRate: 4008,
} as const;

/** The largest message of a host, and what is left of it for a guest once the slot is off. */
const MAX_FRAME = { host: 65_536, guest: 65_535 } as const;

/** One host and its guests. The relay carries their frames and reads nothing but the slot. */
export class RelayRoom {
  readonly id: string;
  readonly hostToken: string;
  readonly #behaviour: RoomBehaviour;
  #host: WebSocket | null = null;
  readonly #guests = new Map<number, WebSocket>();
  /** What was sent beyond the room's rate so far. */
  #ahead = 0;
  #measuredAt = performance.now();
  #endsAt: number | null;

  constructor(behaviour: RoomBehaviour, kept?: KeptRoom) {
    this.#behaviour = behaviour;
    const { roomTtlMs, unclaimedTtlMs } = behaviour.limits;
    this.id = kept?.id ?? randomBytes(16).toString("base64url");
    this.hostToken = kept?.hostToken ?? randomBytes(32).toString("base64url");
    // A host who was there when the relay ended has to come again.
    this.#endsAt = kept ? (kept.endsAt ?? Date.now() + roomTtlMs) : Date.now() + unclaimedTtlMs;
  }

  get kept(): KeptRoom {
    return { id: this.id, hostToken: this.hostToken, endsAt: this.#endsAt };
  }

  /** Its host stayed away for too long. */
  get isOver(): boolean {
    return this.#endsAt !== null && this.#endsAt <= Date.now();
  }

  get isFull(): boolean {
    return this.#guests.size >= this.#behaviour.limits.participants - 1;
  }

  joinHost(socket: WebSocket): void {
    this.#host?.close(CLOSE.replaced);
    this.#host = socket;
    this.#endsAt = null;
    this.#behaviour.changed();
    this.#serve(socket, (data, isBinary) => {
      if (isBinary) this.#fromHost(socket, data);
      else this.#kick(socket, data.toString());
    });
    socket.on("close", () => {
      if (this.#host !== socket) return;
      this.#host = null;
      this.#endsAt = Date.now() + this.#behaviour.limits.roomTtlMs;
      this.#behaviour.changed();
      for (const guest of this.#guests.values()) this.#tell(guest, { t: "host", present: false });
    });
    const { limits } = this.#behaviour;
    this.#tell(socket, { t: "welcome", limits, slots: [...this.#guests.keys()] });
    for (const guest of this.#guests.values()) this.#tell(guest, { t: "host", present: true });
  }

  joinGuest(socket: WebSocket): void {
    let slot = 0;
    while (this.#guests.has(slot)) slot++;
    this.#guests.set(slot, socket);
    this.#serve(socket, (data, isBinary) => {
      if (isBinary) this.#fromGuest(socket, slot, data);
      else socket.close(CLOSE.protocol);
    });
    socket.on("close", () => {
      if (this.#guests.get(slot) !== socket) return;
      this.#guests.delete(slot);
      if (this.#host) this.#tell(this.#host, { t: "left", slot });
    });
    const { limits } = this.#behaviour;
    this.#tell(socket, { t: "welcome", limits, host: this.#host !== null });
    if (this.#host) this.#tell(this.#host, { t: "joined", slot });
  }

  /** Breaks connections without a close frame, as a network does. */
  drop(who: "host" | "guests"): void {
    if (who === "host") this.#host?.terminate();
    else for (const guest of this.#guests.values()) guest.terminate();
  }

  close(): void {
    for (const socket of [this.#host, ...this.#guests.values()]) socket?.close(CLOSE.roomClosed);
  }

  #serve(socket: WebSocket, received: (data: Buffer, isBinary: boolean) => void): void {
    const idle = setTimeout(() => socket.close(CLOSE.idle), this.#behaviour.limits.idleMs).unref();
    socket.on("error", () => {});
    socket.on("close", () => clearTimeout(idle));
    socket.on("message", (data: RawData, isBinary) => {
      idle.refresh();
      if (!Buffer.isBuffer(data) || socket.readyState !== socket.OPEN) return;
      if (!isBinary && data.toString() === "ping") this.#send(socket, "pong");
      else received(data, isBinary);
    });
  }

  #fromHost(socket: WebSocket, frame: Buffer): void {
    const slot = frame[0];
    if (slot === undefined || frame.length < 2) socket.close(CLOSE.protocol);
    else if (this.#takes(socket, frame, MAX_FRAME.host)) {
      const guest = this.#guests.get(slot);
      const bytes = frame.subarray(1);
      for (const arriving of this.#behaviour.carry({ slot, from: "host", bytes }))
        if (guest) this.#send(guest, arriving);
    }
  }

  #fromGuest(socket: WebSocket, slot: number, bytes: Buffer): void {
    if (bytes.length < 1) socket.close(CLOSE.protocol);
    else if (this.#takes(socket, bytes, MAX_FRAME.guest))
      for (const arriving of this.#behaviour.carry({ slot, from: "guest", bytes }))
        if (this.#host) this.#send(this.#host, Buffer.concat([Buffer.of(slot), arriving]));
  }

  #kick(socket: WebSocket, text: string): void {
    const kick = readKick(text);
    if (kick) this.#guests.get(kick.slot)?.close(kick.code);
    else socket.close(CLOSE.protocol);
  }

  /** Closes the sender of a frame that is too large, or more than the room carries. */
  #takes(socket: WebSocket, frame: Buffer, most: number): boolean {
    const { bytesPerSecond, burstBytes, heldBytes } = this.#behaviour.limits;
    const now = performance.now();
    const carried = ((now - this.#measuredAt) * bytesPerSecond) / 1000;
    this.#measuredAt = now;
    this.#ahead = Math.max(0, this.#ahead - carried) + frame.length;
    const isOver = this.#ahead > burstBytes + heldBytes;
    if (isOver) socket.close(CLOSE.overRate);
    else if (frame.length > most) socket.close(CLOSE.tooBig);
    return !isOver && frame.length <= most;
  }

  #tell(socket: WebSocket, message: object): void {
    this.#send(socket, JSON.stringify(message));
  }

  #send(socket: WebSocket, data: Buffer | string): void {
    if (!this.#behaviour.isMute()) socket.send(data);
  }
}

function readKick(text: string): { slot: number; code: number } | null {
  try {
    const { t, slot, code } = JSON.parse(text);
    const isKick = t === "kick" && Number.isInteger(slot) && code >= 4010 && code <= 4019;
    return isKick ? { slot, code } : null;
  } catch {
    return null;
  }
}
