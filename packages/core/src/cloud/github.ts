/*
 * Connects people's GitHub accounts and keeps one token per person in the secret store. A token
 * arrives either pasted, through `connectToken`, or by a device sign-in: `deviceStart` opens a
 * flow, the caller repeats `devicePoll` at the interval it was last told, and a granted token then
 * passes through `connectToken` as well. Open flows live only in this object's memory, so a
 * restart ends them, while stored tokens remain in the store.
 */
import { randomUUID } from "node:crypto";
import { SERVICES } from "@velmora/protocol/build";
import { z } from "zod";
import { type Clock, systemClock } from "../clock.ts";
import type { SecretStore } from "../secrets/secret-store.ts";
import { answered, GitHubError } from "./github-error.ts";

const { site: SITE, api: API } = SERVICES.gitHub;
const SCOPES = "codespace repo";
const DEVICE_GRANT = "urn:ietf:params:oauth:grant-type:device_code";
/**
 * Seconds added to a flow's interval each time GitHub answers "slow_down".
 */
const SLOW_DOWN_S = 5;

export interface GitHubDeps {
  readonly fetch: typeof fetch;
  readonly secrets: Pick<SecretStore, "get" | "set" | "delete" | "list">;
  /** By this id GitHub knows the app that people sign in to; null where an admin entered none. */
  clientId(): string | null;
  readonly clock?: Pick<Clock, "now">;
}

export interface GitHubStatus {
  readonly connected: boolean;
  readonly login?: string;
}

export interface DeviceStart {
  readonly flowId: string;
  /** What the person enters at the address. */
  readonly userCode: string;
  readonly verificationUri: string;
  /** Seconds to wait before each poll. */
  readonly interval: number;
}

export interface DevicePoll {
  readonly status: "pending" | "connected" | "expired" | "denied";
  readonly interval?: number;
  readonly login?: string;
}

/**
 * A sign-in under way. `interval` is in seconds, `expires` in milliseconds on the clock's scale.
 * `userId` binds it to the person who began it.
 */
interface Flow {
  readonly userId: string;
  readonly deviceCode: string;
  readonly interval: number;
  readonly expires: number;
}

/**
 * One id per person, so connecting again writes to the same id. Reading, writing, deleting and
 * `status` must all use it.
 */
const githubSecretId = (userId: string): string => `github-user-${userId}`;

const Account = z.object({ login: z.string() });

const DeviceCode = z.object({
  device_code: z.string().min(1),
  user_code: z.string(),
  verification_uri: z.string(),
  interval: z.number().default(5),
  expires_in: z.number().default(900),
});

const Access = z.object({
  access_token: z.string().optional(),
  error: z.string().optional(),
});

const Refusal = z.object({ error_description: z.string() });

/** People's GitHub accounts, each reached with a token of its own. */
export class GitHub {
  readonly #deps: GitHubDeps;
  readonly #now: () => number;
  readonly #flows = new Map<string, Flow>();

  constructor(deps: GitHubDeps) {
    this.#deps = deps;
    const { clock = systemClock } = deps;
    this.#now = () => clock.now();
  }

  /** What was stored, without asking GitHub. */
  status(userId: string): GitHubStatus {
    const id = githubSecretId(userId);
    const token = this.#deps.secrets.list(() => []).find((secret) => secret.id === id);
    if (!token) return { connected: false };
    // Takes the login back out of the label that `connectToken` wrote: "GitHub (ada)" gives "ada".
    // A label of another form is shown whole, so the two places must change together.
    return { connected: true, login: token.label.replace(/^GitHub \((.*)\)$/, "$1") };
  }

  token(userId: string): Promise<string | undefined> {
    return this.#deps.secrets.get(githubSecretId(userId));
  }

  async connectToken(userId: string, pasted: string): Promise<{ connected: true; login: string }> {
    const token = pasted.trim();
    // Asking for the account proves that the token works and yields its login. Nothing is stored
    // until this and the scope check have passed.
    const response = await this.#deps.fetch(`${API}/user`, {
      headers: { authorization: `Bearer ${token}`, accept: "application/vnd.github+json" },
    });
    if (!response.ok) {
      const { status } = response;
      throw new GitHubError(status === 401 ? "GitHub didn’t accept that token." : answered(status));
    }
    // Only classic tokens tell what they are for.
    const scopes = response.headers.get("x-oauth-scopes")?.split(",");
    // "repo, codespace" splits into "repo" and " codespace", hence the trim. Without the header
    // the check is skipped; an empty header gives one empty scope and is refused.
    if (scopes && !scopes.some((scope) => scope.trim() === "codespace")) {
      throw new GitHubError(
        "That token lacks the “codespace” scope. Create one with codespace and repo.",
      );
    }
    const { login } = Account.parse(await response.json());
    await this.#deps.secrets.set({
      id: githubSecretId(userId),
      label: `GitHub (${login})`,
      kind: "github",
      value: token,
    });
    return { connected: true, login };
  }

  disconnect(userId: string): void {
    this.#deps.secrets.delete(githubSecretId(userId));
  }

  /** Begins a sign-in that the person completes on GitHub's site. */
  async deviceStart(userId: string): Promise<DeviceStart> {
    const clientId = this.#deps.clientId();
    if (!clientId) {
      throw new GitHubError(
        "Signing in with GitHub needs an OAuth app; an admin adds its client id in Settings.",
      );
    }
    const response = await this.#post("/login/device/code", { client_id: clientId, scope: SCOPES });
    const answer: unknown = await response.json();
    // Parsed without throwing, so that a refusal, which has none of these fields, can still be
    // reported with GitHub's own description or else the status.
    const { data: code } = DeviceCode.safeParse(answer);
    if (!response.ok || !code) {
      const reason = Refusal.safeParse(answer).data?.error_description;
      throw new GitHubError(reason || answered(response.status));
    }

    const now = this.#now();
    // Flows that nobody polls again are cleared away here, when the next sign-in begins; no timer
    // does it.
    for (const [id, { expires }] of this.#flows) if (expires <= now) this.#flows.delete(id);
    const flowId = randomUUID();
    const { device_code: deviceCode, interval } = code;
    // The caller gets only the random `flowId`; the device code stays here. GitHub's lifetime in
    // seconds is turned into a time in milliseconds: 900 becomes `now + 900_000`.
    this.#flows.set(flowId, {
      userId,
      deviceCode,
      interval,
      expires: now + code.expires_in * 1000,
    });
    const { user_code: userCode, verification_uri: verificationUri } = code;
    return { flowId, userCode, verificationUri, interval };
  }

  /** Asks whether the person has completed it. */
  async devicePoll(userId: string, flowId: string): Promise<DevicePoll> {
    const flow = this.#flows.get(flowId);
    // An unknown flow, somebody else's and one that has run out get the same answer, and GitHub
    // isn't asked. For an unknown id `flow?.userId` is undefined, which differs from any user id.
    if (flow?.userId !== userId || flow.expires <= this.#now()) {
      this.#flows.delete(flowId);
      return { status: "expired" };
    }
    const response = await this.#post("/login/oauth/access_token", {
      client_id: this.#deps.clientId() ?? "",
      device_code: flow.deviceCode,
      grant_type: DEVICE_GRANT,
    });
    // The outcome is read from the body, not from the HTTP status: "not yet" arrives as an `error`
    // there.
    const { access_token: token, error } = Access.parse(await response.json());
    if (!token && error === "authorization_pending") {
      return { status: "pending", interval: flow.interval };
    }
    if (!token && error === "slow_down") {
      const interval = flow.interval + SLOW_DOWN_S;
      // The longer interval is stored, so later polls report it and a further "slow_down" builds
      // on it: 5, 10, 15.
      this.#flows.set(flowId, { ...flow, interval });
      return { status: "pending", interval };
    }
    // From here on the flow is over, whatever the outcome. It is removed before `connectToken`
    // runs, so if that fails, a new sign-in is needed.
    this.#flows.delete(flowId);
    if (!token) return { status: error === "access_denied" ? "denied" : "expired" };
    const { login } = await this.connectToken(userId, token);
    return { status: "connected", ...(login && { login }) };
  }

  /**
   * The sign-in addresses belong to GitHub's site, not its API, and take a form instead of JSON.
   * The `accept` header makes GitHub answer in JSON.
   */
  #post(path: string, form: Readonly<Record<string, string>>): Promise<Response> {
    return this.#deps.fetch(SITE + path, {
      method: "POST",
      headers: {
        accept: "application/json",
        "content-type": "application/x-www-form-urlencoded",
      },
      body: new URLSearchParams(form).toString(),
    });
  }
}
