/*
 * Decides whether this computer runs a connector's program for the server, and starts it. `start`
 * first compares the request with what the person lent, then looks at the names of its variables,
 * then fills in their values from this computer's environment. Only after that does a program
 * start, and the caller gets its channel. What these checks turn down ends in a `Refusal` with a
 * sentence for the person.
 */
import { connectorFingerprint } from "@velmora/core/connectors/connector-fingerprint";
import { programLine } from "@velmora/core/connectors/program-line";
import { messageOf } from "@velmora/core/message-of";
import { interpolate } from "@velmora/core/secrets/interpolate";
import type { LineChannel } from "@velmora/core/workspaces/line-channel";
import { type DeviceLending, UNSAFE_CONNECTOR_ENV } from "@velmora/protocol/device-lending";
import type { DeviceStart } from "@velmora/protocol/device-start";
import { Refusal } from "../refusal.ts";
import { programChannel } from "./program-channel.ts";

type ConnectorStart = Extract<DeviceStart, { kind: "mcp" }>;

export interface LentConnectorsDeps {
  readonly deviceName: string;
  readonly lending: () => Promise<DeviceLending>;
  readonly home: string;
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** Runs the programs of connectors: exactly those that the person allowed. */
export class LentConnectors {
  readonly #deps: LentConnectorsDeps;

  constructor(deps: LentConnectorsDeps) {
    this.#deps = deps;
  }

  /**
   * The fingerprint covers the command, its arguments and the names of the variables, but not
   * their values: a new value needs no new permission. A connector that isn't in the lending has
   * no fingerprint to match.
   */
  async isLent({ connectorId, command, args, env }: ConnectorStart): Promise<boolean> {
    const { connectors } = await this.#deps.lending();
    const lent = connectors.find(({ id }) => id === connectorId);
    return lent?.fingerprint === connectorFingerprint(command, args, Object.keys(env));
  }

  async start(start: ConnectorStart, log: (line: string) => void): Promise<LineChannel> {
    const { deviceName, home } = this.#deps;
    if (!(await this.isLent(start))) {
      throw new Refusal(
        "refused",
        `${deviceName} doesn't run that connector: allow it in Customize › Connectors in the desktop app there.`,
      );
    }
    // Applies to lent connectors too. The message names just the first such variable.
    const unsafe = Object.keys(start.env).find((name) => UNSAFE_CONNECTOR_ENV.test(name));
    if (unsafe !== undefined) {
      throw new Refusal("refused", `${deviceName} doesn't let a connector set ${unsafe}.`);
    }
    const env = await this.#filled(start.env);
    const line = await programLine(start.command, start.args, this.#variable, deviceName);
    try {
      // Without `await` here a failed start would reject after the `try` was left, and the caller
      // would get the bare error instead of a `Refusal`.
      return await programChannel({ ...line, env, cwd: home }, log);
    } catch (error) {
      const message = `${line.command} didn't start on ${deviceName}: ${messageOf(error)}`;
      throw new Refusal("failed", message);
    }
  }

  /**
   * An arrow function, because it is handed on without its object and still needs `this`.
   */
  readonly #variable = (name: string) => this.#deps.env[name];

  /** The server's secrets are filled in there already; any that is left has no value here. */
  async #filled(texts: ConnectorStart["env"]): Promise<Record<string, string>> {
    const filled: Record<string, string> = {};
    const missing: string[] = [];
    const resolvers = { secret: async () => undefined, env: this.#variable };
    for (const [name, text] of Object.entries(texts)) {
      const result = await interpolate(text, resolvers);
      filled[name] = result.value;
      missing.push(...result.missing);
    }
    // Names are gathered over all variables first, so one message tells everything: with A and B
    // missing it says "has no A, B in its environment."
    if (missing.length === 0) return filled;
    const names = missing.join(", ");
    throw new Refusal("failed", `${this.#deps.deviceName} has no ${names} in its environment.`);
  }
}
