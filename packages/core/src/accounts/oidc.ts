/*
 * Keeps the list of identity providers and signs people in through them with the authorization
 * code flow of OpenID Connect. `begin` remembers a flow on the server and answers the address to
 * send the browser to; `finish` takes that flow once, has the provider confirm the answer, and
 * then either connects the identity to an account or signs its account in. Providers and
 * identities are rows in the database and client secrets lie in the secret store, while open flows
 * and discovered configurations live only in memory. `save` tries a provider before it writes
 * anything, and changing or removing one drops its kept configuration.
 */
import type { OidcSignInOption } from "@velmora/protocol/accounts";
import type { SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import {
  type IdentitySummary,
  type OidcProviderInput,
  type OidcProviderSummary,
  oidcProviderId,
} from "@velmora/protocol/ws-auth";
import type { Configuration, CustomFetch } from "openid-client";
import type { SecretStore } from "../secrets/secret-store.ts";
import type { Database } from "../store/database.ts";
import { newId } from "../store/new-id.ts";
import { type Fields, RecordTable } from "../store/record-table.ts";
import { AccountError } from "./account-error.ts";
import type { AccountService } from "./account-service.ts";
import type { ClientInfo } from "./client-info.ts";
import { discover, failureReason, type OidcClient, openIdLibrary } from "./oidc-discovery.ts";
import { OpenFlows } from "./open-flows.ts";
import { newToken } from "./token.ts";
import { usernameFrom } from "./username-from.ts";

export interface OidcDeps {
  readonly database: Database;
  readonly accounts: Pick<AccountService, "get" | "createForIdentity" | "signInAs">;
  readonly secrets: Pick<SecretStore, "get" | "set" | "delete" | "tail">;
  /** The details of a failure; the person gets to know only that there was one. */
  readonly log: (message: string, reason: string) => void;
  /**
   * Used to reach the provider; the global `fetch` where it is absent.
   */
  readonly fetch?: CustomFetch | undefined;
  readonly now?: () => number;
}

interface ProviderRow {
  readonly id: string;
  readonly name: string;
  /** Exactly as the provider states it, or as it was entered where that is only a pattern. */
  readonly issuer: string;
  /**
   * Part of what a kept configuration is compared by, with the issuer and the secret: a change to
   * any of the three means a new discovery.
   */
  readonly clientId: string;
  /**
   * Also the role that a new account gets, except for "none", which refuses people without an
   * account.
   */
  readonly newAccounts: OidcProviderSummary["newAccounts"];
  readonly createdAt: number;
}

interface IdentityRow {
  readonly id: string;
  readonly userId: string;
  readonly providerId: string;
  /**
   * With `subject`, what an identity is found by. It comes from the ID token and may differ from
   * the provider row's issuer, where that is the address shared by many organisations.
   */
  readonly issuer: string;
  readonly subject: string;
  /** For the person to recognise it by; nobody is ever found by it. */
  readonly label: string;
  readonly createdAt: number;
  /**
   * Set when the identity is connected and again at each later sign-in with it.
   */
  readonly lastUsedAt: number | null;
}

const providerFields: Fields<ProviderRow> = {
  id: "value",
  name: "value",
  issuer: "value",
  clientId: "value",
  newAccounts: "value",
  createdAt: "value",
};

const identityFields: Fields<IdentityRow> = {
  id: "value",
  userId: "value",
  providerId: "value",
  issuer: "value",
  subject: "value",
  label: "value",
  createdAt: "value",
  lastUsedAt: "value",
};

interface OidcFlow {
  readonly providerId: string;
  readonly redirectUri: string;
  /**
   * Stays on the server until the exchange; the browser carries only its hash, so an intercepted
   * code can't be redeemed without it.
   */
  readonly verifier: string;
  /**
   * Comes back in the query, and ties the answer to this flow.
   */
  readonly state: string;
  /**
   * Comes back inside the ID token, so that a token issued for another sign-in is refused.
   */
  readonly nonce: string;
  /** Whose account gets connected; null for a sign-in. */
  readonly linkTo: string | null;
}

/** Who came back from the provider. */
interface ProvenIdentity {
  /**
   * The issuer as the ID token states it, not as the provider row has it.
   */
  readonly issuer: string;
  readonly subject: string;
  /** The claim as a trimmed text; empty when there is none. */
  readonly claim: (name: "preferred_username" | "email" | "name") => string;
}

const FLOW_TTL_MS = 10 * 60_000;
const DISCOVERY_TTL_MS = 60 * 60_000;
const SCOPE = "openid profile email";

/**
 * Signs people in through identity providers. An account is found only by the identity that is
 * connected to it, never by a name or an e-mail address that a provider tells.
 */
export class Oidc {
  readonly #deps: OidcDeps;
  readonly #database: Database;
  readonly #providers: RecordTable<ProviderRow>;
  readonly #identities: RecordTable<IdentityRow>;
  readonly #now: () => number;
  /**
   * Held in memory, so a restart ends each sign-in that is under way and people have to begin
   * again.
   */
  readonly #flows: OpenFlows<OidcFlow>;
  /**
   * Configurations by provider id, each with the client that it was read for, so that `#configFor`
   * can tell when it no longer fits.
   */
  readonly #discovered = new Map<
    string,
    { client: OidcClient; at: number; config: Configuration }
  >();

  constructor(deps: OidcDeps) {
    const { database, now = Date.now } = deps;
    this.#deps = deps;
    this.#database = database;
    this.#providers = new RecordTable(database, "oidc_providers", providerFields);
    this.#identities = new RecordTable(database, "user_identities", identityFields);
    this.#now = now;
    this.#flows = new OpenFlows(FLOW_TTL_MS, now);
  }

  // Providers

  options(): OidcSignInOption[] {
    return this.#providers.all("ORDER BY name").map(({ id, name }) => ({ id, name }));
  }

  list(): OidcProviderSummary[] {
    return this.#providers.all("ORDER BY name").map((provider) => this.#summary(provider));
  }

  /** Tries the provider first, so that a wrong issuer shows now and not at somebody's sign-in. */
  async save(input: OidcProviderInput): Promise<OidcProviderSummary> {
    const { name, clientId, clientSecret, newAccounts } = input;
    const id = input.id ?? oidcProviderId(name);
    const saved = this.#providers.get(id);
    // Decided by the input and not by the lookup: a new name may give the id of a provider that
    // exists, which must not be overwritten.
    const isNew = input.id === undefined;
    if (!isNew && !saved) throw new AccountError("not_found", "No such provider.");
    if (isNew && saved) {
      throw new AccountError("exists", `There already is a provider called ${saved.name}.`);
    }

    // A secret left out means the stored one, so that an admin can change the name without
    // entering it again.
    const secret = clientSecret ?? (await this.#deps.secrets.get(secretId(id)));
    const client = { issuer: input.issuer, clientId, secret };
    // Nothing has been written yet, so a failed trial leaves the provider, its secret and its kept
    // configuration as they were.
    const config = await this.#discover(client).catch((error) => {
      const message = `Couldn’t read the provider’s configuration at ${input.issuer}: ${failureReason(error)}`;
      throw new AccountError("oidc_failed", message);
    });
    // The provider's own spelling is stored, so that later discoveries match at the first try:
    // ".../realm" entered for a provider that calls itself ".../realm/" is saved with the slash.
    const stated = config.serverMetadata().issuer;
    // Microsoft states a pattern for the organisations of its customers, which is no address.
    const issuer = stated.includes("{tenantid}") ? input.issuer : stated;
    if (saved) this.#providers.update(id, { name, issuer, clientId, newAccounts });
    else {
      const createdAt = this.#now();
      this.#providers.insert({ id, name, issuer, clientId, newAccounts, createdAt });
    }
    if (clientSecret) {
      const label = `${name} client secret`;
      await this.#deps.secrets.set({ id: secretId(id), label, kind: "oidc", value: clientSecret });
    } else if (clientSecret === "") this.#deps.secrets.delete(secretId(id));
    // The next sign-in has to read the configuration for the new settings; the one from the trial
    // above isn't kept.
    this.#discovered.delete(id);
    return this.#summary({ id, name, issuer, clientId, newAccounts });
  }

  /** The identities go with it; people without another way in need an admin to get back. */
  remove(id: string): void {
    this.#database.run("DELETE FROM oidc_providers WHERE id = ?", id);
    this.#deps.secrets.delete(secretId(id));
    // Flows that are still open need no clean-up, since `finish` looks the provider up again and
    // refuses when it is gone.
    this.#discovered.delete(id);
  }

  // Signing in

  /** With `linkTo`, a signed-in person connects the provider to that account, their own. */
  async begin(
    providerId: string,
    redirectUri: string,
    linkTo: string | null = null,
  ): Promise<{ flowId: string; url: string }> {
    const provider = this.#provider(providerId);
    // The person is told only that the provider isn't answering, while the reason goes to the log.
    const config = await this.#configFor(provider).catch((error) => {
      this.#deps.log(`Identity provider ${providerId} unavailable`, failureReason(error));
      const message = `${provider.name} isn’t answering. Try again, or ask an admin.`;
      throw new AccountError("oidc_failed", message);
    });
    const openId = await openIdLibrary();
    const verifier = openId.randomPKCECodeVerifier();
    // Made anew for each flow, as is the verifier; reusing them would let one sign-in's answer
    // pass for another's.
    const [state, nonce] = [openId.randomState(), openId.randomNonce()];
    const url = openId.buildAuthorizationUrl(config, {
      redirect_uri: redirectUri,
      scope: SCOPE,
      code_challenge: await openId.calculatePKCECodeChallenge(verifier),
      code_challenge_method: "S256",
      state,
      nonce,
    });
    // Separate from `state`, which passes through the provider: the flow is found by what the
    // browser itself kept.
    const flowId = newToken();
    this.#flows.add(flowId, { providerId, redirectUri, verifier, state, nonce, linkTo });
    return { flowId, url: url.href };
  }

  /**
   * Takes what the provider sent the browser back with. `flowId` comes from that browser, as does
   * the sign-in of `currentUserId`: nobody can finish in another one what they began.
   */
  async finish(
    providerId: string,
    flowId: string,
    query: string,
    currentUserId: string | null,
    client: ClientInfo,
  ): Promise<{ connected: true } | { signedIn: SignedIn }> {
    // Taking the flow also removes it, so an attempt that fails any check below uses it up too.
    const flow = this.#flows.take(flowId);
    // A plain sign-in is open to whoever holds the flow. With `linkTo` "ada", a browser signed in
    // as "bob" or as nobody fails. A missing flow gives undefined, which equals neither null nor a
    // user id.
    const isOwn = flow?.linkTo === null || flow?.linkTo === currentUserId;
    if (!flow || flow.providerId !== providerId || !isOwn) {
      throw new AccountError("expired", "That sign-in expired. Try again.");
    }
    // Read again, because an admin may have changed or removed the provider since `begin`.
    const provider = this.#provider(providerId);
    const identity = await this.#exchange(provider, flow, query);
    if (flow.linkTo !== null) {
      this.#link(flow.linkTo, provider, identity);
      return { connected: true };
    }
    // Account and identity are stored before the sign-in is allowed or refused, so somebody who
    // has to wait for approval is found again the next time.
    const userId = this.#accountOf(provider, identity);
    return { signedIn: this.#deps.accounts.signInAs(userId, client, "oidc") };
  }

  // A person's identities

  identities(userId: string): { connected: IdentitySummary[]; available: OidcSignInOption[] } {
    const own = this.#identities.all("WHERE user_id = ?", userId);
    // Gives both lists the order of the providers' names. Somebody with two identities at one
    // provider gets two entries under it.
    const options = this.options();
    return {
      connected: options.flatMap(({ id: providerId, name: provider }) =>
        own
          .filter((identity) => identity.providerId === providerId)
          .map(({ id, label, createdAt, lastUsedAt }) => {
            return { id, providerId, provider, label, createdAt, lastUsedAt };
          }),
      ),
      available: options.filter(({ id }) => !own.some(({ providerId }) => providerId === id)),
    };
  }

  /** Never takes a person's last way in. */
  removeIdentity(userId: string, id: string): void {
    // Any other identity or a passkey counts as a way in. If `id` isn't this person's, their own
    // identities all count, and the deletion below matches nothing.
    const left = this.#database.get(
      `SELECT 1 FROM user_identities WHERE user_id = ?1 AND id != ?2
        UNION ALL SELECT 1 FROM passkeys WHERE user_id = ?1`,
      userId,
      id,
    );
    // The password matters only when nothing else is left.
    if (!left && !this.#deps.accounts.get(userId).hasPassword) {
      const message = "This is how you sign in. Set a password or add a passkey first.";
      throw new AccountError("last_sign_in", message);
    }
    // The condition on the user keeps one person from removing another's identity by its id.
    this.#database.run("DELETE FROM user_identities WHERE id = ? AND user_id = ?", id, userId);
  }

  /** Lets the provider confirm what the browser brought back. */
  async #exchange(provider: ProviderRow, flow: OidcFlow, query: string): Promise<ProvenIdentity> {
    // Loaded outside the `try`, because the `catch` needs its error class.
    const openId = await openIdLibrary();
    try {
      const config = await this.#configFor(provider);
      // Only the query is taken from the browser. The rest has to be the redirect address of
      // `begin`, because the provider compares the two when the code is redeemed.
      const returned = new URL(flow.redirectUri);
      returned.search = query;
      const tokens = await openId.authorizationCodeGrant(config, returned, {
        pkceCodeVerifier: flow.verifier,
        expectedState: flow.state,
        expectedNonce: flow.nonce,
        idTokenExpected: true,
      });
      // Missing claims go to the `catch` below like any other failure, and end as the same message
      // to the person.
      const proven = tokens.claims();
      if (!proven) throw new Error("the provider sent no ID token");
      // It only adds what the ID token leaves out, such as a name.
      const more = await openId
        .fetchUserInfo(config, tokens.access_token, proven.sub)
        .catch(() => ({}));
      // The ID token comes last and so wins: if both name an e-mail address, the token's is used
      // and the other is dropped.
      const claims = new Map<string, unknown>(Object.entries({ ...more, ...proven }));
      return {
        issuer: proven.iss,
        subject: proven.sub,
        claim: (name) => {
          const value = claims.get(name);
          return typeof value === "string" ? value.trim() : "";
        },
      };
    } catch (error) {
      this.#deps.log(`Sign-in with identity provider ${provider.id} failed`, failureReason(error));
      // The person or the provider said no, which gets a message of its own; everything else is a
      // failure that an admin has to look into.
      if (error instanceof openId.AuthorizationResponseError && error.error === "access_denied") {
        throw new AccountError("denied", `${provider.name} didn’t allow this sign-in.`);
      }
      const message = `The sign-in with ${provider.name} didn’t work. The server’s log says why.`;
      throw new AccountError("oidc_failed", message);
    }
  }

  #link(userId: string, provider: ProviderRow, identity: ProvenIdentity): void {
    // Connecting the same identity to the same account again changes nothing and counts as done.
    const known = this.#find(identity);
    if (!known) this.#connect(userId, provider, identity);
    else if (known.userId !== userId) {
      const message = "That sign-in is already connected to another account.";
      throw new AccountError("identity_taken", message);
    }
  }

  /** The account to sign in, made here and now for somebody new, if the provider may bring any. */
  #accountOf(provider: ProviderRow, identity: ProvenIdentity): string {
    // Nothing is awaited between this lookup and the insertion below, so of two first sign-ins
    // that finish together in this process, the second finds the row of the first.
    const known = this.#find(identity);
    if (known) {
      this.#identities.update(known.id, { lastUsedAt: this.#now() });
      return known.userId;
    }
    const { newAccounts: role } = provider;
    if (role === "none") {
      throw new AccountError("no_account", "There’s no account for this sign-in here.");
    }
    const { claim } = identity;
    const [mailName = ""] = claim("email").split("@", 1);
    // Only a wish: `createForIdentity` gives out a numbered name when it is taken, such as "zoe2"
    // for a second "zoe".
    const username = claim("preferred_username") || mailName || claim("name") || "user";
    const name = claim("name") || claim("preferred_username") || "New member";
    // Both rows or neither: an account without its identity would have no password either, so its
    // owner couldn't get in and the next try would make another.
    return this.#database.transaction(() => {
      const person = { username: usernameFrom(username), name, role };
      const { id } = this.#deps.accounts.createForIdentity(person);
      this.#connect(id, provider, identity);
      return id;
    });
  }

  #find({ issuer, subject }: ProvenIdentity): IdentityRow | undefined {
    return this.#identities.all("WHERE issuer = ? AND subject = ?", issuer, subject)[0];
  }

  /**
   * Inserts without looking, so callers have to ask `#find` first.
   */
  #connect(
    userId: string,
    provider: ProviderRow,
    { issuer, subject, claim }: ProvenIdentity,
  ): void {
    const now = this.#now();
    this.#identities.insert({
      id: newId(),
      userId,
      providerId: provider.id,
      issuer,
      subject,
      label: claim("email") || claim("preferred_username") || claim("name") || subject,
      createdAt: now,
      lastUsedAt: now,
    });
  }

  /**
   * For ids that come from a request; a provider that was removed in the meantime ends here as
   * "not_found".
   */
  #provider(id: string): ProviderRow {
    const provider = this.#providers.get(id);
    if (provider) return provider;
    throw new AccountError("not_found", "That sign-in isn’t set up on this server any more.");
  }

  async #configFor({ id, issuer, clientId }: ProviderRow): Promise<Configuration> {
    // The secret is read on each call, so that a replaced one is noticed at the next use.
    const client = { issuer, clientId, secret: await this.#deps.secrets.get(secretId(id)) };
    const known = this.#discovered.get(id);
    const isSame =
      known?.client.issuer === issuer &&
      known.client.clientId === clientId &&
      known.client.secret === client.secret;
    // A configuration read 59 minutes ago is used again; at 60 minutes it is read anew.
    if (known && isSame && this.#now() - known.at < DISCOVERY_TTL_MS) return known.config;
    const config = await this.#discover(client);
    // Reached only when discovery succeeded, so a failure isn't kept and the next sign-in tries
    // again.
    this.#discovered.set(id, { client, at: this.#now(), config });
    return config;
  }

  #discover(client: OidcClient): Promise<Configuration> {
    return discover(client, this.#deps.fetch ?? fetch);
  }

  /**
   * Does without the creation time, which `save` doesn't have at hand for a provider that it
   * updates.
   */
  #summary({
    id,
    name,
    issuer,
    clientId,
    newAccounts,
  }: Omit<ProviderRow, "createdAt">): OidcProviderSummary {
    // Only the end of the secret leaves the server: "first secret value" shows as "••••alue", and
    // null means that none is stored.
    const tail = this.#deps.secrets.tail(secretId(id));
    const secret = tail === undefined ? null : `••••${tail}`;
    const people = this.#identities.all("WHERE provider_id = ?", id).length;
    return { id, name, issuer, clientId, secret, newAccounts, people };
  }
}

/**
 * The id in the secret store, "oidc-school" for the provider "school". Secrets already stored are
 * found by this form, so changing it would lose them.
 */
const secretId = (providerId: string) => `oidc-${providerId}`;
