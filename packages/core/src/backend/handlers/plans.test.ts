/*
 * Covers how the sign-ins to plans show up for the people who use them. The first test signs out
 * of Copilot and waits for its provider to stop being well, which happens in the background. The
 * second runs on a web surface, where ChatGPT gives a code, Claude Code is signed in to per
 * person, and installing it is kept to admins.
 */
import { SERVICES } from "@velmora/protocol/build";
import { expect, test, vi } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialBackend } from "./trial-backend.ts";

test("after a sign-out from a plan its provider shows that it needs one", async () => {
  const { fetch } = await trialServer();
  const { services, person } = await trialBackend({ fetch });
  const value = JSON.stringify({ githubToken: "ghu_1" });
  // Storing the token directly makes Copilot count as signed in without going through its sign-in.
  await services.secrets.set({ id: "copilot-oauth", label: "Copilot", kind: "token", value });
  const owner = await person("ada");
  await owner.call("providers.save", {
    id: "copilot",
    type: "copilot",
    name: "Copilot",
    baseUrl: SERVICES.copilot.api,
    headers: {},
    enabled: true,
  });
  // An empty list gives `false`, so the wait also covers the time before the first status exists.
  const isWell = async () => (await owner.call("providers.status", {})).some(({ ok }) => ok);
  await vi.waitUntil(isWell, 5_000);
  expect(await owner.call("copilot.status", {})).toMatchObject({ signedIn: true });

  await owner.call("copilot.signOut", {});
  expect(await owner.call("copilot.status", {})).toMatchObject({ signedIn: false });
  // The sign-out answers before the provider has been refreshed, so the change has to be waited
  // for.
  await vi.waitUntil(async () => !(await isWell()), 5_000);
});

test("a server signs in to ChatGPT by a code, and only admins install Claude Code there", async () => {
  const { fetch } = await trialServer();
  const { person } = await trialBackend({ surface: "web", fetch });
  // Created one after the other, as the test counts on the first person being the admin.
  const [admin, other] = [await person("ada"), await person("bob")];
  expect(await admin.call("chatgpt.signIn", {})).toMatchObject({ userCode: expect.any(String) });
  expect(await admin.call("chatgpt.status", {})).toMatchObject({ signingIn: true });
  await admin.call("chatgpt.cancel", {});
  expect(await admin.call("chatgpt.status", {})).toMatchObject({ signingIn: false });
  expect(await other.call("claudeCode.status", {})).toMatchObject({
    installed: false,
    perPerson: true,
  });
  await expect(other.call("claudeCode.install", {})).rejects.toThrow(
    "Only an admin can install Claude Code on this server.",
  );
  // Claude Code isn't installed here, so the sign-in can't start and fails with its own error
  // code.
  await expect(other.call("claudeCode.signIn", {})).rejects.toMatchObject({
    data: { code: "claude_sign_in_failed" },
  });
});
