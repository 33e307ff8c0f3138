/*
 * Checks how data frames open when some are repeated, forged, cut short or overtaken, and what
 * sealing does once the nonces run out. Both ends use one fixed key but count separately, and the
 * receiver's lower bound moves only when a frame really opens.
 */
import { expect, test } from "vitest";
import { CipherState } from "./cipher-state.ts";
import { TransportSession } from "./transport-session.ts";

const cipher = () => new CipherState(new Uint8Array(32).fill(7));
const none = new Uint8Array();

function ends() {
  const sender = new TransportSession({ send: cipher(), receive: cipher() });
  const receiver = new TransportSession({ send: cipher(), receive: cipher() });
  return {
    seal: (text: string) => sender.sealData(none, Buffer.from(text)).subarray(1),
    open: (body: Uint8Array) => {
      const plaintext = receiver.openData(body);
      return plaintext && Buffer.from(plaintext).toString();
    },
  };
}

test("frames may get lost, but none is opened twice, late or changed", () => {
  const { seal, open } = ends();
  const [first, lost, third] = [seal("one"), seal("two"), seal("three")];
  expect(open(first)).toBe("one");
  expect(open(first)).toBeNull();

  const changed = Buffer.from(third);
  changed.writeUInt8(changed.readUInt8(9) ^ 1, 9);
  const renumbered = Buffer.from(third);
  renumbered.writeUInt8(9, 0);
  // The upper four bytes become 2 ** 21, which makes the number 2 ** 53 + 2, beyond what a nonce
  // may be.
  const beyond = Buffer.from(third);
  beyond.writeUInt32LE(2 ** 21, 4);
  for (const forged of [changed, renumbered, beyond, third.subarray(0, -1), third.subarray(0, 23)])
    expect(open(forged)).toBeNull();

  // It still opens because no failed attempt moved the bound past its number, 2.
  expect(open(third)).toBe("three");
  // Number 1 is genuine but now lies below the bound of 3.
  expect(open(lost)).toBeNull();
});

test("a session ends before a number would come twice", () => {
  const send = cipher();
  const session = new TransportSession({ send, receive: cipher() });
  send.setNonce(Number.MAX_SAFE_INTEGER - 1);
  session.sealData(none, none);
  expect(() => session.sealData(none, none)).toThrow("This session has used all its nonces.");
  expect(() => send.setNonce(2 ** 53)).toThrow("That nonce is out of range.");
});
