import { Connection } from "@velmora/protocol/connection";
import { isPrivateHost } from "./private-host.ts";

/** A choice that can't be used. The message is a sentence for the person. */
export class ConnectionError extends Error {
  override readonly name = "ConnectionError";
}

export type ServerConnection = Extract<Connection, { mode: "server" }>;

/** Stands for people's own servers in hints. */
export const EXAMPLE_HOST = "velmora.example.com";

/** The choice with its server's address in the one form by which the server is known from then on. */
export function parseConnection(choice: unknown): Connection {
  const { data } = Connection.safeParse(choice);
  if (!data) throw new ConnectionError("Choose this computer or enter a server URL.");
  return data.mode === "local" ? data : parseServer(data.serverUrl);
}

export function parseServer(address: string): ServerConnection {
  const url = URL.parse(address.trim());
  if (!url) {
    throw new ConnectionError(`Enter the full server URL, for example https://${EXAMPLE_HOST}.`);
  }
  const { protocol, hostname, origin, pathname } = url;
  if (protocol !== "https:" && protocol !== "http:") {
    throw new ConnectionError("The server URL must start with https:// or http://.");
  }
  if (protocol === "http:" && !isPrivateHost(hostname)) {
    throw new ConnectionError(
      `Use https:// for ${hostname}. Plain http:// is only allowed for this computer, your local network and Tailscale (*.ts.net).`,
    );
  }
  return { mode: "server", serverUrl: origin + pathname.replace(/\/+$/, "") };
}
