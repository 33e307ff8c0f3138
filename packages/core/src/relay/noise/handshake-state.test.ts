/*
 * Plays both sides of the handshake in memory, with fixed keys so that the expected bytes can be
 * written down. `halfDone` goes through two messages and leaves the third to the tests, since that
 * is where the pre-shared key comes in. The guest has that key from the start, while the host gets
 * it through `fork`.
 */
import { expect, test } from "vitest";
import { HandshakeState } from "./handshake-state.ts";
import { keyPairFromPrivate } from "./x25519.ts";

const key = (byte: number) => keyPairFromPrivate(new Uint8Array(32).fill(byte));
const psk = new Uint8Array(32).fill(9);
const prologue = Buffer.from("label\nroom");
const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString("hex");

/** Both sides after the second message, with keys that are always the same. */
function halfDone() {
  const guest = new HandshakeState({
    initiator: true,
    staticKey: key(1),
    ephemeral: key(2),
    psk,
    prologue,
  });
  const host = new HandshakeState({
    initiator: false,
    staticKey: key(3),
    ephemeral: key(4),
    prologue,
  });
  const first = guest.writeMessage();
  host.readMessage(first);
  const second = host.writeMessage();
  guest.readMessage(second);
  return { guest, host, first, second };
}

// These values were computed with another program and another cryptography library.
test("the messages, the hash and the ciphers are those of Noise_XXpsk3_25519_AESGCM_SHA256", () => {
  const { guest, host, first, second } = halfDone();
  const third = guest.writeMessage(Buffer.from("hello"));
  const admitted = host.fork(psk);
  expect(Buffer.from(admitted.readMessage(third)).toString()).toBe("hello");

  // 48 bytes: the ephemeral key of 32 and the tag of an empty payload, 16.
  expect(hex(first)).toBe(
    "ce8d3ad1ccb633ec7b70c17814a5c76ecd029685050d344745ba05870e587d59" +
      "45877fdce53120f338efc135099d10cf",
  );
  expect(hex(second)).toBe(
    "ac01b2209e86354fb853237b5de0f4fab13c7fcbf433a61c019369617fecf10b" +
      "614430dd2731922b016aad0a6d508fa75e82d349bac1493c320438a3b49a7bab" +
      "340482cddbc6bdaf2aa0cb156405f0013736f0726fae6ab903a9293c4b024eef",
  );
  // 69 bytes: the sealed static key takes 48, "hello" 5 and its tag 16.
  expect(hex(third)).toBe(
    "2ef1a3c3f7e84f7193d8de9fe500d8e1b06d5390d9dad79bea2446d70f86af1c" +
      "05dcb4f262883135c980d4633698a46f8bd3d5be9dd3e2613549249f5bdb6204990f6b400e",
  );
  const hash = "33f7437228e260339fd45b56d8ab3856be3022b1a9a2298564113d657bf482cc";
  expect([hex(guest.handshakeHash), hex(admitted.handshakeHash)]).toEqual([hash, hash]);
  const up = guest.split().send;
  expect(hex(up.encrypt(Buffer.from("up")))).toBe("669f04c4ad232caa4bfea3ade692e8ce6f5e");
  // The same text gives other bytes the second time because the nonce has moved from 0 to 1.
  expect(hex(up.encrypt(Buffer.from("up")))).toBe("05dc0108def203c7313473970e0c67ecf892");
  expect(hex(admitted.split().send.encrypt(Buffer.from("down")))).toBe(
    "9bcf4bdb97a06b6fcfedd4a3b3f38d80a1785fc5",
  );
});

test("a wrong pre-shared key spoils its own fork only", () => {
  const { guest, host } = halfDone();
  const last = guest.writeMessage();
  const wrong = host.fork(new Uint8Array(32));
  // The pre-shared key is mixed in after the static key has been read, so a wrong one shows only
  // when the payload is opened.
  expect(() => wrong.readMessage(last)).toThrow(expect.objectContaining({ code: "decrypt" }));
  expect(() => wrong.readMessage(last)).toThrow("This handshake failed; start a new one.");
  // A fork without a key fails by itself; the host stays at its third message and can be forked
  // again.
  expect(() => host.fork().readMessage(last)).toThrow("Message 3 needs a pre-shared key");
  const right = host.fork(psk);
  right.readMessage(last);
  expect(right.remoteStatic).toEqual(key(1).publicKey);
});

test("a handshake for another room, a cut one and an unusable key are refused", () => {
  const host = (room: string) =>
    new HandshakeState({ initiator: false, staticKey: key(3), prologue: Buffer.from(room) });
  const { first } = halfDone();
  // The prologue goes into the hash before anything else, so another room already spoils the tag
  // of the first message.
  expect(() => host("label\nother").readMessage(first)).toThrow(/doesn't decrypt/);
  expect(() => host("label\nroom").readMessage(first.subarray(0, 31))).toThrow(/too short/);
  // 32 of the 47 bytes are the key, and the 15 left are one short of a tag.
  expect(() => host("label\nroom").readMessage(first.subarray(0, 47))).toThrow(/too short/);

  // A key of small order would give everybody the same secret.
  const zero = { privateKey: key(5).privateKey, publicKey: new Uint8Array(32) };
  // The constructor checks the static key but not the ephemeral one, so this guest can be made.
  const guest = new HandshakeState({ initiator: true, staticKey: key(1), ephemeral: zero });
  const tricked = new HandshakeState({ initiator: false, staticKey: key(3) });
  // Reading still works, since the first message calls for no shared secret. The host first
  // computes one for "ee", while writing its answer.
  tricked.readMessage(guest.writeMessage());
  expect(() => tricked.writeMessage()).toThrow("The other side sent an unusable key.");
});
