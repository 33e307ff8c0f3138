/*
 * Turns a failed link to the server into a code and a sentence for the person. `diagnose` asks the
 * health address over plain HTTP: a good status means that only the live connection fails, and
 * another status points to a wrong address. When the request itself fails, `describeFailure` takes
 * a code from the error and picks the sentence by platform and code.
 */
import { codeOf } from "@velmora/core/code-of";
import { APP } from "@velmora/protocol/app";
import type { LinkProblem } from "@velmora/protocol/connection";

const HEALTH_TIMEOUT_MS = 6000;

const CERTIFICATE =
  /^(?:CERT_|DEPTH_ZERO|SELF_SIGNED|UNABLE_TO_VERIFY|UNABLE_TO_GET|ERR_TLS_CERT|ERR_SSL)/;

/** Why windows can't talk with the server, as its health address shows. Never fails. */
export async function diagnose(serverUrl: string, send = fetch): Promise<LinkProblem> {
  try {
    const { ok, status, body } = await send(`${serverUrl.replace(/\/+$/, "")}/api/health`, {
      redirect: "manual",
      signal: AbortSignal.timeout(HEALTH_TIMEOUT_MS),
    });
    // Only the status matters; an unread body could keep the connection busy.
    await body?.cancel();
    return ok
      ? {
          code: "WEBSOCKET",
          message:
            "The server answers, but refuses the live connection. If it sits behind a proxy, the proxy has to pass WebSockets, and the address in the proxy and in Velmora must match.",
        }
      : {
          code: `HTTP_${status}`,
          message: `The address answered HTTP ${status}, which is not a ${APP.name} server's health check. Check the address.`,
        };
  } catch (error) {
    return describeFailure(error, serverUrl);
  }
}

/** Says to the person why a request to the server failed. */
export function describeFailure(
  error: unknown,
  serverUrl: string,
  platform: string = process.platform,
): LinkProblem {
  const cause = error instanceof Error ? error.cause : undefined;
  const code = codeOf(cause) ?? codeOf(error) ?? "UNKNOWN";
  // The host includes a port that isn't the default. An address that can't be parsed is shown
  // whole.
  const host = URL.parse(serverUrl)?.host ?? serverUrl;
  // Has to come before the general sentences, which would otherwise answer EHOSTUNREACH on macOS
  // too.
  if (platform === "darwin" && /^(?:EHOSTUNREACH|EPERM|EACCES)$/.test(code)) {
    const message = `macOS isn't letting Velmora reach ${host}. If it is on your local network, switch Velmora on under System Settings › Privacy & Security › Local Network.`;
    return { code, message, localNetwork: true };
  }
  // A timeout from `AbortSignal.timeout` is known by its name. It changes only the choice of
  // sentence; the returned `code` stays as found.
  const isLate = error instanceof Error && error.name === "TimeoutError";
  const known = isLate ? "ETIMEDOUT" : code;
  return { code, message: sentence(known, host) ?? `Couldn't connect to ${host}${reason(cause)}.` };
}

function sentence(code: string, host: string): string | undefined {
  switch (code) {
    case "ENOTFOUND":
    case "EAI_AGAIN":
      return `There is no server named ${host} on this network. Check the address, and that you are online.`;
    case "ECONNREFUSED":
      return `${host} refused the connection. Is the server running, and is the port right?`;
    case "ETIMEDOUT":
    case "UND_ERR_CONNECT_TIMEOUT":
      return `${host} didn't answer in time.`;
    case "ENETUNREACH":
    case "EHOSTUNREACH":
      return `${host} can't be reached from this computer's network.`;
    default:
      return CERTIFICATE.test(code)
        ? `${host}'s security certificate isn't trusted (${code}).`
        : undefined;
  }
}

function reason(cause: unknown): string {
  return cause instanceof Error && cause.message ? `: ${cause.message}` : "";
}
