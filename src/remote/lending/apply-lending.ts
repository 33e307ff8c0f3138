/*
 * Works out the new lending from the old one and a single change, without altering the old one or
 * writing anything. Each list is first rid of the entry in question, and an allowed one is then
 * added at the end, so an entry can't occur twice and allowing it again replaces it.
 */
import { connectorFingerprint } from "@velmora/core/connectors/connector-fingerprint";
import {
  type DeviceLending,
  type LentAddress,
  type LentConnector,
  UNSAFE_CONNECTOR_ENV,
} from "@velmora/protocol/device-lending";
import type { LendingChange } from "@velmora/protocol/lending-change";

type Change<Kind extends LendingChange["kind"]> = Extract<LendingChange, { kind: Kind }>;

/** What is lent after the change. Fails with a sentence for the person. */
export function applyLending(lending: DeviceLending, change: LendingChange): DeviceLending {
  const { allowed } = change;
  switch (change.kind) {
    case "scratch":
      return { ...lending, scratch: allowed };
    case "home":
      return { ...lending, home: allowed };
    case "ssh": {
      // Allowing "a" when ["a", "b"] is lent gives ["b", "a"]; withdrawing it gives ["b"].
      const others = lending.ssh.filter((host) => host !== change.host);
      return { ...lending, ssh: allowed ? [...others, change.host] : others };
    }
    case "connector": {
      const others = lending.connectors.filter(({ id }) => id !== change.id);
      // `connectorOf` runs only when allowing, so a connector can be withdrawn by its id alone,
      // without its command.
      return { ...lending, connectors: allowed ? [...others, connectorOf(change)] : others };
    }
    case "http": {
      const others = lending.http.filter(({ id }) => id !== change.id);
      return { ...lending, http: allowed ? [...others, addressOf(change)] : others };
    }
  }
}

function connectorOf({ id, name, command, args, envKeys }: Change<"connector">): LentConnector {
  if (!command) throw new Error("A connector is allowed by the program it runs.");
  const unsafe = envKeys.find((variable) => UNSAFE_CONNECTOR_ENV.test(variable));
  if (unsafe !== undefined) throw new Error(`A connector can't set ${unsafe} on this computer.`);
  // The fingerprint is kept in place of command, arguments and variable names, so a connector with
  // the same id but another program doesn't match it.
  return { id, name, fingerprint: connectorFingerprint(command, args, envKeys) };
}

function addressOf({ id, baseUrl }: Change<"http">): LentAddress {
  if (!baseUrl) throw new Error("An address is allowed by its URL.");
  return { id, baseUrl };
}
