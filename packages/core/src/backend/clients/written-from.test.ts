/*
 * Checks which devices are remembered after a message, for one person who writes to the same
 * session from three kinds of client in turn. The order matters, since what one step remembers is
 * still there in the next.
 */
import type { ClientKind } from "@velmora/protocol/accounts";
import { expect, test } from "vitest";
import { trialBackend } from "../handlers/trial-backend.ts";

test("a message counts as written from where a desktop app or an extension sent it", async () => {
  const { signUp, window, services } = await trialBackend({ surface: "web" });
  const ada = window(await signUp("ada"));
  const { id: userId } = await ada.call("account.get", {});
  const { id: sessionId } = await ada.call("sessions.create", { mode: "chat" });
  const writeFrom = async (clientKind: ClientKind, deviceId: string) => {
    // Each kind gets a sign-in of its own, as the kind stored with the sign-in takes precedence
    // over what the client says.
    const { token } = services.accounts.startSession(userId, { clientKind });
    const app = window(token, { client: { clientKind, deviceId } });
    // There is no model to answer it.
    await app
      .call("chat.send", { sessionId, parentId: null, parts: [{ type: "text", text: "Hi" }] })
      .catch(() => {});
    const { writtenFrom } = services;
    return [writtenFrom.inSession(sessionId), writtenFrom.anywhere(userId)];
  };
  // A phone can't lend itself to an agent, so nothing is remembered.
  expect(await writeFrom("mobile", "phone")).toEqual([undefined, undefined]);
  expect(await writeFrom("desktop", "laptop")).toEqual(["laptop", "laptop"]);
  // The latest device replaces the laptop in both places.
  expect(await writeFrom("extension", "chrome")).toEqual(["chrome", "chrome"]);
});
