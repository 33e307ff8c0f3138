import { parseJson, rec } from "@velmora/core/loose-values";
import type { Connection } from "@velmora/protocol/connection";
import {
  ConnectionError,
  EXAMPLE_HOST,
  parseConnection,
  parseServer,
  type ServerConnection,
} from "./parse-connection.ts";

const TYPED_TIMEOUT_MS = 5000;
const GUESS_TIMEOUT_MS = 4000;
const LONGEST_ADDRESS = 2048;

/** Whether a server answers at the address within the time. */
export type HealthCheck = (serverUrl: string, timeoutMs: number) => Promise<boolean>;

export function healthCheck(send: typeof fetch): HealthCheck {
  return async (serverUrl, timeoutMs) => {
    try {
      const signal = AbortSignal.timeout(timeoutMs);
      const response = await send(`${serverUrl}/api/health`, { signal });
      return response.ok && rec(parseJson(await response.text())).ok === true;
    } catch {
      return false;
    }
  };
}

/** Checks a choice as the person made it, whose server's address may lack the scheme. */
export async function resolveConnection(
  choice: unknown,
  answers: HealthCheck,
): Promise<Connection> {
  const { mode, serverUrl } = rec(choice);
  const isAddress = typeof serverUrl === "string" && serverUrl.length <= LONGEST_ADDRESS;
  return mode === "server" && isAddress
    ? resolveServer(serverUrl, answers)
    : parseConnection(choice);
}

/** The server that answers at a typed address. Without a scheme, an encrypted connection comes first. */
export async function resolveServer(
  typed: string,
  answers: HealthCheck,
): Promise<ServerConnection> {
  const address = typed.trim();
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(address)) {
    const server = parseServer(address);
    if (await answers(server.serverUrl, TYPED_TIMEOUT_MS)) return server;
    throw new ConnectionError(`No Velmora server answered at ${server.serverUrl}.`);
  }

  const encrypted = address === "" ? null : serverAt(`https://${address}`);
  if (!encrypted) {
    throw new ConnectionError(
      `Enter the server’s address, for example ${EXAMPLE_HOST} or 192.168.1.20:7340.`,
    );
  }
  if (await answers(encrypted.serverUrl, GUESS_TIMEOUT_MS)) return encrypted;
  const plain = serverAt(`http://${address}`);
  if (plain && (await answers(plain.serverUrl, GUESS_TIMEOUT_MS))) return plain;
  const place = plain
    ? `${encrypted.serverUrl.replace("https://", "")}, over https:// or http://`
    : encrypted.serverUrl;
  throw new ConnectionError(`No Velmora server answered at ${place}.`);
}

function serverAt(url: string): ServerConnection | null {
  try {
    return parseServer(url);
  } catch {
    return null;
  }
}
