/*
 * Answers requests that come over the current connection with what this computer offers: string
 * encryption, computer use and the browser bridge. `requestAnswers` takes its needs once and
 * returns one async function, which picks the answer by the request's `op`. Every refusal is a
 * thrown error, so the caller sees it as a rejected promise with a message fit to show.
 */
import type { ShellRequest } from "@velmora/protocol/shell-messages";
import type { BrowserBridge } from "../../browser/bridge/browser-bridge.ts";
import type { StringEncryption } from "../../runtime/string-encryption.ts";
import type { ComputerController } from "../channels/computer-channels.ts";
import type { AppConnection } from "../connection/app-connection.ts";

export interface RequestNeeds {
  readonly encryption: StringEncryption;
  readonly connection: () => Pick<AppConnection, "key" | "serverUrl">;
  readonly computer: Pick<ComputerController, "available" | "handle">;
  /** Null when it didn't start. */
  readonly browser: () => Pick<BrowserBridge, "status" | "call"> | null;
}

/** Does for the backend or the server what only the shell of this computer can. */
export function requestAnswers(needs: RequestNeeds): (request: ShellRequest) => Promise<unknown> {
  const { encryption, computer, browser } = needs;
  return async (request) => {
    // Asked again for each request, so that an answer follows the connection of the moment and not
    // the one at the start.
    const connection = needs.connection();
    switch (request.op) {
      case "encrypt":
        return await encryption.encrypt(request.value);
      case "decrypt":
        return await encryption.decrypt(request.value);
      case "computer": {
        const { key } = connection;
        if (key === null) throw new Error("Computer use is for this computer’s own sessions.");
        // This method needs neither session nor parameters, so it is taken out before `handle`,
        // which gets all the others.
        if (request.method === "available") return await computer.available();
        return await computer.handle(key, request.sessionId, request.method, request.params);
      }
      case "browser": {
        const bridge = browser();
        if (connection.key === null) {
          throw new Error("The browser is for this computer’s own sessions.");
        }
        // Even "status" stands behind this check, so a missing bridge is an error and not a
        // status. The key is looked at first: with neither key nor bridge, the message is the one
        // about sessions.
        if (!bridge) throw new Error(NO_EXTENSION);
        // Only a connection with a server address depends on computer use being available. When
        // the address is null, `available` isn't even asked.
        if (connection.serverUrl !== null && !(await computer.available())) {
          throw new Error(COMPUTER_USE_OFF);
        }
        if (request.method === "status") return bridge.status();
        return await bridge.call(request.method, request.params);
      }
    }
  };
}

export const NO_EXTENSION = "The Velmora browser extension isn’t available in this app.";
const COMPUTER_USE_OFF =
  "Computer use is turned off in the desktop app there: turn it on under Settings › Computer use.";
