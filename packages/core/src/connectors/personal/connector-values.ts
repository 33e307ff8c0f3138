/*
 * Keeps the values of a connector's variables and headers out of the connector itself, as one JSON
 * secret per person and connector. Saving reads the old values, lays the given ones over them and
 * writes the whole back, so two saves of one connector must not overlap. Reading and saving both
 * go by the connector's key lists, so a value whose name was dropped is gone after the next save.
 */
import type { PersonalConnector, PersonalConnectorInput } from "@velmora/protocol/mcp";
import { z } from "zod";
import { parseJson } from "../../loose-values.ts";
import type { SecretStore } from "../../secrets/secret-store.ts";

/**
 * A secret that lacks one of the two parts still reads, with that part empty.
 */
const Texts = z.record(z.string(), z.string()).default(() => ({}));
const Values = z.object({ env: Texts, headers: Texts });
type Values = z.infer<typeof Values>;

const NONE: Values = { env: {}, headers: {} };

/** The values of the variables and headers of people's own connectors, each connector's a secret. */
export class ConnectorValues {
  readonly #secrets: Pick<SecretStore, "set" | "delete" | "forUser">;

  constructor(secrets: Pick<SecretStore, "set" | "delete" | "forUser">) {
    this.#secrets = secrets;
  }

  /** Exactly those that the connector names. One that can't be read any more is empty. */
  async read(
    userId: string,
    { id, envKeys, headerKeys }: Pick<PersonalConnector, "id" | "envKeys" | "headerKeys">,
  ): Promise<Values> {
    const text = await this.#secrets.forUser(userId, valuesId(userId, id)).catch(() => undefined);
    const { env, headers } = Values.safeParse(parseJson(text ?? "{}")).data ?? NONE;
    return { env: pick(envKeys, env), headers: pick(headerKeys, headers) };
  }

  /** A value that isn't given stays what it was. */
  async save(
    userId: string,
    { id, name, envKeys, headerKeys }: PersonalConnector,
    given: Pick<PersonalConnectorInput, "env" | "headers">,
  ): Promise<void> {
    // Read by the new key lists: a name that was just added starts as "" until a value is given.
    const saved = await this.read(userId, { id, envKeys, headerKeys });
    const value = JSON.stringify({
      env: { ...saved.env, ...pickGiven(envKeys, given.env) },
      headers: { ...saved.headers, ...pickGiven(headerKeys, given.headers) },
    });
    const label = `Connector ${name}`;
    await this.#secrets.set({ id: valuesId(userId, id), label, kind: "token", value });
  }

  remove(userId: string, id: string): void {
    this.#secrets.delete(valuesId(userId, id));
  }
}

const valuesId = (userId: string, id: string) => `connector-user-${userId}-${id}`;

const pick = (names: readonly string[], values: Readonly<Record<string, string>>) =>
  Object.fromEntries(
    names.map((name) => [name, Object.hasOwn(values, name) ? (values[name] ?? "") : ""]),
  );

/**
 * Both null and undefined mean "not given", while "" is a value: { KEY: null, TEAM: "" } yields
 * only TEAM, which empties it.
 */
const pickGiven = (names: readonly string[], values: Readonly<Record<string, string | null>>) =>
  Object.fromEntries(names.flatMap((name) => (values[name] == null ? [] : [[name, values[name]]])));
