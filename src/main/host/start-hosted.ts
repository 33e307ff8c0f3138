/*
 * Launches one child program for a connection and returns its handle: the backend in local mode,
 * the remote program in any other. The latter gets the server's address and the device as its two
 * arguments, the device as JSON because arguments are strings.
 */
import { join } from "node:path";
import { APP } from "@velmora/protocol/app";
import type { Connection } from "@velmora/protocol/connection";
import type { DeviceInfo } from "@velmora/protocol/device-link";
import { type HostedChild, startChild } from "./child-program.ts";

/**
 * Two folders up from `src/main/host` is `src`, which both program paths start from. Moving this
 * module to another depth would break both.
 */
const sources = join(import.meta.dirname, "../..");

/** Starts the process that the connection needs: this computer's backend, or the way to a server. */
export function startHosted(
  connection: Connection,
  device: DeviceInfo,
  env: NodeJS.ProcessEnv,
): HostedChild {
  return connection.mode === "local"
    ? startChild({
        file: join(sources, "backend/main.ts"),
        args: [],
        env,
        name: `${APP.name} Backend`,
      })
    : startChild({
        file: join(sources, "remote/main.ts"),
        args: [connection.serverUrl, JSON.stringify(device)],
        env,
        name: `${APP.name} Connection`,
      });
}
