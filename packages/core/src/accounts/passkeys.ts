/*
 * Registers passkeys and signs people in with them, each in two calls: the first hands out options
 * with a fresh challenge and a flow id, the second checks the browser's answer against that
 * challenge. In between, the challenge is held in memory, tied to a user id or to null, and the
 * first attempt to finish uses it up. Verified credentials are kept in the `passkeys` table, and
 * later sign-ins are checked against the public key and counter stored there. The session itself
 * comes from `signInAs`.
 */
import type {
  AuthenticationResponseJSON,
  PublicKeyCredentialCreationOptionsJSON,
  PublicKeyCredentialRequestOptionsJSON,
  RegistrationResponseJSON,
} from "@simplewebauthn/server";
import type { PasskeySummary, UserSummary } from "@velmora/protocol/accounts";
import type { SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import { cutText } from "../cut-text.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { AccountError } from "./account-error.ts";
import type { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { OpenFlows } from "./open-flows.ts";

/** Only loaded when a passkey is used: it would take a good part of each start of the backend. */
const webAuthn = () => import("@simplewebauthn/server");

export interface PasskeysDeps {
  readonly database: Database;
  readonly accounts: Pick<AccountService, "signInAs">;
  readonly now?: () => number;
}

/** The site that a passkey is for, as the browser sees it. */
export interface RelyingParty {
  readonly name: string;
  /**
   * Scheme, host and port, compared in full with the origin in the browser's answer. The relying
   * party id is derived from its host, so passkeys stop matching when that host changes.
   */
  readonly origin: string;
}

type Person = Pick<UserSummary, "id" | "username" | "name">;

interface PasskeyRow {
  /** The credential's id. */
  readonly id: string;
  readonly userId: string;
  /** The COSE key, in base64url. */
  readonly publicKey: string;
  /** How often the authenticator had signed; a lower one later gives a copied passkey away. */
  readonly counter: number;
  /**
   * Handed back to the browser with the excluded credentials, as hints on how to reach the
   * authenticator.
   */
  readonly transports: string[];
  readonly name: string;
  readonly createdAt: number;
  /**
   * Null until the first sign-in with it.
   */
  readonly lastUsedAt: number | null;
}

/**
 * `transports` is an array, so it is kept as JSON in its column.
 */
const fields: Fields<PasskeyRow> = {
  id: "value",
  userId: "value",
  publicKey: "value",
  counter: "value",
  transports: "json",
  name: "value",
  createdAt: "value",
  lastUsedAt: "value",
};

/**
 * Covers the time from handing out the options to the answer's arrival; an answer at exactly five
 * minutes is too late.
 */
const CHALLENGE_TTL_MS = 5 * 60_000;

/**
 * Ed25519, ES256 and RS256. The library would prefer a newer kind, which Node.js supports only as an
 * experiment: a passkey outlives many versions.
 */
const ALGORITHMS = [-8, -7, -257];

/**
 * Passkeys of a server's people. The browser offers the ones that it holds for the site, so signing
 * in asks for no username.
 */
export class Passkeys {
  readonly #database: Database;
  readonly #passkeys: RecordTable<PasskeyRow>;
  readonly #accounts: PasskeysDeps["accounts"];
  readonly #now: () => number;
  /** `userId` is null for a sign-in. */
  readonly #challenges: OpenFlows<{ readonly challenge: string; readonly userId: string | null }>;

  constructor({ database, accounts, now = Date.now }: PasskeysDeps) {
    this.#database = database;
    this.#passkeys = new RecordTable(database, "passkeys", fields);
    this.#accounts = accounts;
    this.#now = now;
    this.#challenges = new OpenFlows(CHALLENGE_TTL_MS, now);
  }

  list(userId: string): PasskeySummary[] {
    return this.#of(userId).map(toPasskeySummary);
  }

  /**
   * Both ids must match, so a person can't remove somebody else's passkey; a mismatch deletes
   * nothing and raises no error.
   */
  remove(userId: string, id: string): void {
    this.#database.run("DELETE FROM passkeys WHERE id = ? AND user_id = ?", id, userId);
  }

  /**
   * Excludes the person's existing credentials, so that one authenticator isn't registered twice
   * for the same account. The returned flow id must come back to `register` with the same person.
   */
  async registrationOptions(
    person: Person,
    site: RelyingParty,
  ): Promise<{ flowId: string; options: PublicKeyCredentialCreationOptionsJSON }> {
    const options = await (await webAuthn()).generateRegistrationOptions({
      rpName: site.name,
      rpID: hostOf(site),
      userName: person.username,
      userDisplayName: person.name,
      userID: new TextEncoder().encode(person.id),
      excludeCredentials: this.#of(person.id).map(({ id, transports }) => ({ id, transports })),
      authenticatorSelection: { residentKey: "required", userVerification: "required" },
      supportedAlgorithmIDs: ALGORITHMS,
    });
    return { flowId: this.#remember(options.challenge, person.id), options };
  }

  /**
   * Checks the answer to `registrationOptions` and stores the new credential. Any failure of the
   * check ends in one general error, and the person must begin again with new options.
   */
  async register(
    person: Person,
    flowId: string,
    response: RegistrationResponseJSON,
    site: RelyingParty,
    name: string,
  ): Promise<PasskeySummary> {
    // Taken before the verification, so a failed answer can't be tried again with the same
    // challenge.
    const expectedChallenge = this.#take(flowId, person.id);
    // The library throws on an answer that doesn't fit; null brings that to the same refusal as a
    // missing credential.
    const verification = await (await webAuthn())
      .verifyRegistrationResponse({
        response,
        expectedChallenge,
        expectedOrigin: site.origin,
        expectedRPID: hostOf(site),
        requireUserVerification: true,
        supportedAlgorithmIDs: ALGORITHMS,
      })
      .catch(() => null);
    const credential = verification?.registrationInfo?.credential;
    // The lookup is by credential id alone, so one that any account already holds is refused
    // rather than moved to this person. No await follows before the insert, so no other
    // registration in this process can slip in between.
    if (!credential || this.#passkeys.get(credential.id)) {
      const message = "The passkey couldn’t be verified. Try again.";
      throw new AccountError("invalid_credentials", message);
    }

    // The name is trimmed before it is cut to 80, and a blank one becomes "Passkey".
    const row: PasskeyRow = {
      id: credential.id,
      userId: person.id,
      publicKey: Buffer.from(credential.publicKey).toString("base64url"),
      counter: credential.counter,
      transports: credential.transports ?? [],
      name: cutText(name.trim(), 80) || "Passkey",
      createdAt: this.#now(),
      lastUsedAt: null,
    };
    this.#passkeys.insert(row);
    return toPasskeySummary(row);
  }

  async authenticationOptions(
    site: RelyingParty,
  ): Promise<{ flowId: string; options: PublicKeyCredentialRequestOptionsJSON }> {
    const options = await (await webAuthn()).generateAuthenticationOptions({
      rpID: hostOf(site),
      userVerification: "required",
    });
    // Null marks the flow as a sign-in: nobody is known yet, and `register` can't take it.
    return { flowId: this.#remember(options.challenge, null), options };
  }

  /**
   * Finds the account through the passkey, not through anything that the caller claims about a
   * user. The challenge is used up first, even when the passkey turns out to be unknown.
   */
  async signIn(
    flowId: string,
    response: AuthenticationResponseJSON,
    site: RelyingParty,
    client: ClientInfo,
  ): Promise<SignedIn> {
    const expectedChallenge = this.#take(flowId, null);
    // The id in the answer only selects a row; the signature must then verify with the public key
    // in that row.
    const passkey = this.#passkeys.get(response.id);
    const verification = passkey
      ? await (await webAuthn())
          .verifyAuthenticationResponse({
            response,
            expectedChallenge,
            expectedOrigin: site.origin,
            expectedRPID: hostOf(site),
            credential: {
              ...passkey,
              publicKey: Uint8Array.from(Buffer.from(passkey.publicKey, "base64url")),
            },
            requireUserVerification: true,
          })
          .catch(() => null)
      : null;
    // A bad signature can come back as `verified: false` instead of an exception, so a result
    // alone isn't enough.
    if (!passkey || !verification?.verified) {
      throw new AccountError("invalid_credentials", "That passkey isn’t registered here.");
    }

    const counter = verification.authenticationInfo.newCounter;
    // Must be stored for the next sign-in to be compared with it. This happens before `signInAs`,
    // so the use is recorded even if the account is then refused.
    this.#passkeys.update(passkey.id, { counter, lastUsedAt: this.#now() });
    return this.#accounts.signInAs(passkey.userId, client, "passkey");
  }

  /**
   * Newest first; `rowid` settles the order of passkeys created in the same millisecond.
   */
  #of(userId: string): PasskeyRow[] {
    return this.#passkeys.all("WHERE user_id = ? ORDER BY created_at DESC, rowid DESC", userId);
  }

  #remember(challenge: string, userId: string | null): string {
    const flowId = newId();
    this.#challenges.add(flowId, { challenge, userId });
    return flowId;
  }

  /**
   * Removes the flow before comparing the user, so presenting it for the wrong person or purpose
   * spends it too. `userId` must be null for a sign-in and the person's id for a registration.
   */
  #take(flowId: string, userId: string | null): string {
    const open = this.#challenges.take(flowId);
    if (open && open.userId === userId) return open.challenge;
    throw new AccountError("invalid_credentials", "That passkey request expired. Try again.");
  }
}

const hostOf = ({ origin }: RelyingParty) => new URL(origin).hostname;

/**
 * Leaves the public key, counter, transports and owner out of what callers get.
 */
function toPasskeySummary({ id, name, createdAt, lastUsedAt }: PasskeyRow): PasskeySummary {
  return { id, name, createdAt, lastUsedAt };
}
