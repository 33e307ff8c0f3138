import type { RunEvent } from "@velmora/protocol/domain";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { expect } from "vitest";

/** Follows a session as its window does: a snapshot first, then every later event in its order. */
export async function followSession(client: RpcClientInterface<AppContract>, id: string) {
  const events: RunEvent[] = [];
  let seq = Number.POSITIVE_INFINITY;
  const early: { seq: number; event: RunEvent }[] = [];
  const apply = (next: { seq: number; event: RunEvent }) => {
    if (next.seq <= seq) return;
    expect(next.seq).toBe(seq + 1);
    seq = next.seq;
    events.push(next.event);
  };
  client.on("session.event", ({ sessionId, ...next }) => {
    if (sessionId !== id) return;
    if (seq === Number.POSITIVE_INFINITY) early.push(next);
    else apply(next);
  });
  const snapshot = await client.call("sessions.subscribe", { id });
  seq = snapshot.seq;
  early.forEach(apply);
  const until = (found: (event: RunEvent) => boolean) =>
    expect.poll(() => events.splice(0).some(found), { timeout: 30_000 }).toBe(true);
  return {
    snapshot,
    /** The run has ended and a next one may begin. */
    idle: () => until((event) => event.type === "status" && event.status === "idle"),
    /** The run waits for an answer of the person. */
    asking: () => until((event) => event.type === "pending" && event.pending !== null),
    streaming: () => until((event) => event.type === "delta" && event.kind === "text"),
  };
}
