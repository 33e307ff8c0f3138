import { messageOf } from "@velmora/core/message-of";
import type { Connection } from "@velmora/protocol/connection";
import { type HealthCheck, resolveConnection } from "../../remote/choice/resolve-server.ts";
import type { ProcessHost } from "../host/process-host.ts";
import type { UserData } from "../user-data/user-data.ts";

type Data = Pick<
  UserData,
  "connection" | "saveConnection" | "clearConnection" | "token" | "saveToken" | "clearToken"
>;

export interface AppConnectionOptions {
  readonly data: Data;
  readonly host: Pick<ProcessHost, "start" | "stop" | "post">;
  readonly answers: HealthCheck;
  /** The menu and the updates follow where the app is connected to, and as whom. */
  readonly changed: () => void;
  readonly signedIn: () => void;
  readonly reloadWindows: () => void;
}

/** Where the app's data is, and the sign-in there. */
export class AppConnection {
  readonly #options: AppConnectionOptions;
  #connection: Connection | null = null;
  #token: string | null = null;

  constructor(options: AppConnectionOptions) {
    this.#options = options;
  }

  /** What the person chose, and is signed in with, since an earlier run. */
  async load(): Promise<void> {
    const { data } = this.#options;
    this.#connection = await data.connection();
    this.#token = this.#connection && (await data.token(this.#connection));
  }

  /** Null before the person chose. */
  get current(): Connection | null {
    return this.#connection;
  }

  get token(): string | null {
    return this.#token;
  }

  get serverUrl(): string | null {
    return this.#connection?.mode === "server" ? this.#connection.serverUrl : null;
  }

  /** Under which computer use keeps what the person allowed; null before they chose. */
  get key(): string | null {
    return this.#connection && (this.serverUrl ?? "local");
  }

  /** The sentence that says why a choice can't be used, or null. */
  async check(choice: unknown): Promise<string | null> {
    const resolved = await this.#resolve(choice);
    return typeof resolved === "string" ? resolved : null;
  }

  /** Goes over to what the person chose, or says why it can't be; then nothing has changed. */
  async choose(choice: unknown): Promise<string | null> {
    const connection = await this.#resolve(choice);
    if (typeof connection === "string") return connection;
    const { data, host } = this.#options;
    await data.saveConnection(connection);
    await data.clearToken();
    await this.#changeTo(connection);
    host.start();
    this.#options.reloadWindows();
    return null;
  }

  async forget(): Promise<void> {
    const { data } = this.#options;
    await data.clearConnection();
    await data.clearToken();
    await this.#changeTo(null);
    this.#options.reloadWindows();
  }

  /** Answers whether the next run will know it. It counts in this one in any case. */
  async signIn(token: string): Promise<boolean> {
    if (!this.#connection) throw new Error("Choose a connection first.");
    const isRemembered = await this.#remember(this.#connection, token);
    this.#setToken(token);
    this.#options.signedIn();
    return isRemembered;
  }

  async signOut(): Promise<void> {
    await this.#options.data.clearToken();
    this.#setToken(null);
  }

  async #resolve(choice: unknown): Promise<Connection | string> {
    return await resolveConnection(choice, this.#options.answers).catch(messageOf);
  }

  async #changeTo(connection: Connection | null): Promise<void> {
    this.#connection = connection;
    this.#token = null;
    this.#options.changed();
    await this.#options.host.stop();
  }

  async #remember(connection: Connection, token: string): Promise<boolean> {
    const { data } = this.#options;
    try {
      await data.saveToken(connection, token);
      return true;
    } catch (error) {
      console.warn("The sign-in could not be stored:", messageOf(error));
      await data.clearToken().catch(() => {});
      return false;
    }
  }

  #setToken(token: string | null): void {
    this.#token = token;
    this.#options.host.post({ kind: "token", token });
    this.#options.changed();
  }
}
