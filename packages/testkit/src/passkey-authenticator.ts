/*
 * Plays the browser's side of passkeys in memory, with real P-256 signatures. Making a passkey
 * stores the private key under its host and hands out the public key as CBOR; signing in picks the
 * newest stored key of that host and signs the challenge with it. Both paths first settle which
 * site the page may act for, then build the same 37-byte start of authenticator data and the same
 * kind of client JSON. Passkeys live only as long as the instance, so signing in needs an earlier
 * creation for the same host.
 */
import { createHash, generateKeyPairSync, type KeyObject, randomBytes, sign } from "node:crypto";

interface CreationOptions {
  readonly challenge: string;
  readonly rp: { readonly id?: string | undefined };
  readonly user: { readonly id: string };
  readonly excludeCredentials?: readonly { readonly id: string }[] | undefined;
}

interface RequestOptions {
  readonly challenge: string;
  readonly rpId?: string | undefined;
}

interface Credential {
  readonly id: string;
  readonly host: string;
  readonly userId: string;
  readonly privateKey: KeyObject;
  signatures: number;
}

/** What the person did at the device; without it no site that asks for it accepts the answer. */
const PRESENT = 0x01;
const VERIFIED = 0x04;
const HAS_KEY = 0x40;

/**
 * A browser with a device that holds passkeys: it makes real keys and signs with them. Like a real
 * one it serves each site only the passkeys made there.
 */
export class PasskeyAuthenticator {
  readonly #credentials: Credential[] = [];
  /** Whether the person shows a fingerprint or a PIN. */
  verifiesUser = true;

  /** What `navigator.credentials.create` answers on a page of `origin`. */
  create(options: CreationOptions, origin: string) {
    const host = siteOf(origin, options.rp.id);
    const excluded = options.excludeCredentials?.map(({ id }) => id) ?? [];
    if (this.#credentials.some(({ id }) => excluded.includes(id))) {
      throw new Error("The device already holds a passkey for this account.");
    }
    const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
    const rawId = randomBytes(16);
    const id = rawId.toString("base64url");
    this.#credentials.push({ id, host, userId: options.user.id, privateKey, signatures: 0 });

    const { x = "", y = "" } = publicKey.export({ format: "jwk" });
    // The public key as a COSE map. The entries are written in the order they stand here, because
    // cbor follows the map's own order.
    const key = new Map<number, number | Buffer>([
      [1, 2],
      [3, -7],
      [-1, 1],
      [-2, Buffer.from(x, "base64url")],
      [-3, Buffer.from(y, "base64url")],
    ]);
    // The id's length takes two bytes, high byte first: 16 random bytes give 0, 16.
    const idLength = Buffer.from([0, rawId.length]);
    // The parts have no separators, so a reader finds them by position: after 37 and 16 bytes the
    // length starts at byte 53, the id at 55 and the key at 71.
    const authData = Buffer.concat([
      this.#data(host, 0, HAS_KEY),
      Buffer.alloc(16),
      idLength,
      rawId,
      cbor(key),
    ]);
    const attestation = new Map<string, Cbor>([
      ["fmt", "none"],
      ["attStmt", new Map()],
      ["authData", authData],
    ]);
    return {
      ...credentialAnswer(id),
      response: {
        clientDataJSON: clientData("webauthn.create", options.challenge, origin).toString(
          "base64url",
        ),
        attestationObject: cbor(attestation).toString("base64url"),
        transports: ["internal" as const],
      },
    };
  }

  /** What `navigator.credentials.get` answers; the person picks the newest passkey of the site. */
  get(options: RequestOptions, origin: string) {
    const host = siteOf(origin, options.rpId);
    // Credentials are pushed as they are made, so the last match is the newest.
    const credential = this.#credentials.findLast((held) => held.host === host);
    if (!credential) throw new Error(`The device holds no passkey for ${host}.`);
    // Raised before it is written: creation reports 0, the first sign-in 1.
    credential.signatures += 1;
    const authenticatorData = this.#data(host, credential.signatures, 0);
    const json = clientData("webauthn.get", options.challenge, origin);
    // The signature covers the hash of the very JSON bytes that are sent, so json is built once
    // and used for both.
    const signed = Buffer.concat([authenticatorData, createHash("sha256").update(json).digest()]);
    return {
      ...credentialAnswer(credential.id),
      response: {
        clientDataJSON: json.toString("base64url"),
        authenticatorData: authenticatorData.toString("base64url"),
        signature: sign("sha256", signed, credential.privateKey).toString("base64url"),
        userHandle: credential.userId,
      },
    };
  }

  #data(host: string, signatures: number, flags: number): Buffer {
    // 32 bytes of host hash, one of flags at 32, four of signature count from 33.
    const data = Buffer.alloc(37);
    createHash("sha256").update(host).digest().copy(data);
    // With verifiesUser on, a sign-in carries 0x05 and a creation 0x45; with it off, 0x01 and
    // 0x41.
    data.writeUInt8(flags | PRESENT | (this.verifiesUser ? VERIFIED : 0), 32);
    data.writeUInt32BE(signatures, 33);
    return data;
  }
}

function siteOf(origin: string, id: string | undefined): string {
  const { hostname } = new URL(origin);
  const site = id ?? hostname;
  // The dot matters: login.example.org may ask for example.org, but badexample.org may not.
  if (hostname !== site && !hostname.endsWith(`.${site}`)) {
    throw new Error(`A page of ${hostname} can't ask for passkeys of ${site}.`);
  }
  return site;
}

const credentialAnswer = (id: string) => ({
  id,
  rawId: id,
  type: "public-key" as const,
  clientExtensionResults: {},
});

const clientData = (type: string, challenge: string, origin: string) =>
  Buffer.from(JSON.stringify({ type, challenge, origin, crossOrigin: false }));

type Cbor = string | number | Buffer | ReadonlyMap<string | number, Cbor>;

/** The few kinds of CBOR values that attestations consist of. */
function cbor(value: Cbor): Buffer {
  // CBOR stores a negative number as -1 minus its value, so -7 becomes kind 1 with 6, the byte
  // 0x26.
  if (typeof value === "number") return value < 0 ? head(1, -1 - value) : head(0, value);
  if (typeof value === "string") return Buffer.concat([head(3, value.length), Buffer.from(value)]);
  if (Buffer.isBuffer(value)) return Buffer.concat([head(2, value.length), value]);
  const members = [...value].flatMap(([key, member]) => [cbor(key), cbor(member)]);
  return Buffer.concat([head(5, value.size), ...members]);
}

function head(kind: number, count: number): Buffer {
  // Counts below 24 fit beside the kind in one byte. A 32-byte coordinate needs a second: 0x58,
  // 0x20.
  if (count < 24) return Buffer.from([(kind << 5) | count]);
  if (count < 256) return Buffer.from([(kind << 5) | 24, count]);
  return Buffer.from([(kind << 5) | 25, count >> 8, count & 0xff]);
}
