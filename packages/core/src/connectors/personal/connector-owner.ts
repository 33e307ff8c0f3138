import type { McpServerConfig, McpServerStatus } from "@velmora/protocol/mcp";
import type { HttpFetch } from "../../http/follow-redirects.ts";
import { personalSecretOf } from "../../secrets/personal-secrets.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";
import type { McpManagerDeps } from "../connector-deps.ts";
import { guardedFetch } from "../guarded-fetch.ts";
import { McpManager } from "../mcp-manager.ts";
import { PersonalReach, type PersonalReachDeps } from "./personal-reach.ts";

export interface ConnectorOwnerDeps
  extends Pick<McpManagerDeps, "blobs" | "elicit" | "callTimeoutMs" | "probeTimeoutMs" | "clock">,
    PersonalReachDeps {
  readonly fetch: HttpFetch;
  readonly secrets: Pick<SecretStore, "set" | "delete" | "forUser">;
}

/** The connectors of a person that run. */
export interface Running {
  readonly servers: Readonly<Record<string, McpServerConfig>>;
  /** The connectors' ids by their names. */
  readonly ids: ReadonlyMap<string, string>;
}

/** A person on a server with connectors of their own, which reach only what is the person's. */
export class ConnectorOwner {
  readonly manager: McpManager;
  readonly #reach: PersonalReach;
  #running: Running;

  constructor(userId: string, running: Running, deps: ConnectorOwnerDeps) {
    const { secrets, blobs, elicit, callTimeoutMs, probeTimeoutMs, clock } = deps;
    const own = (id = "") => {
      if (!personalSecretOf(id, userId)) throw new Error("That isn’t one of your secrets.");
      return id;
    };
    this.#running = running;
    this.#reach = new PersonalReach(userId, deps, (name) => this.#running.ids.get(name));
    this.manager = new McpManager({
      servers: () => this.#running.servers,
      // A browser comes back from a sign-in to the server's own address.
      surface: "web",
      // Programs run on the person's computers.
      startable: () => true,
      secret: (id) => secrets.forUser(userId, id),
      secrets: {
        get: (id) => secrets.forUser(userId, id),
        set: async (secret) => secrets.set({ ...secret, id: own(secret.id) }),
        delete: (id) => secrets.delete(own(id)),
      },
      signInSecret: (name) => signInId(userId, name),
      // The server's own environment is none of the person's.
      env: {},
      deferEnv: true,
      logger: { info: () => {}, error: () => {} },
      fetch: guardedFetch(deps.fetch, deps.publicHost),
      reach: (errand) => this.#reach.way(errand),
      blobs,
      elicit,
      callTimeoutMs,
      probeTimeoutMs,
      clock,
    });
  }

  /** Follows a change of what the person has. */
  run(running: Running): void {
    this.#running = running;
    this.manager.sync();
  }

  has(name: string): boolean {
    return this.#running.ids.has(name);
  }

  nameOf(id: string): string | undefined {
    return [...this.#running.ids].find(([, each]) => each === id)?.[0];
  }

  statuses(): McpServerStatus[] {
    return this.manager.current().map((status) => this.shown(status));
  }

  /** A status as the person sees it, with the computer that the connector uses. */
  shown(status: McpServerStatus): McpServerStatus {
    const device = status.state === "ready" ? this.#reach.deviceOf(status.name) : undefined;
    return { ...status, personal: true, ...(device !== undefined && { device }) };
  }
}

/** The id of the secret that holds the sign-in of a person's own connector. */
export const signInId = (userId: string, name: string) => `mcp-oauth-user-${userId}-${name}`;
