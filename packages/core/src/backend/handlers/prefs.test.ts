/*
 * Checks what a change of preferences does beyond the stored value, and which changes are refused.
 * The first test has two sign-ins of one person, closes remote control from one of them and
 * compares the sessions that each still sees. It then resets the preference, after which the page
 * sees both again.
 */
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("who closes their sessions to other devices keeps the older ones themselves", async () => {
  const { signUp, window, services } = await trialBackend({ surface: "web" });
  const desktop = window(await signUp("ada"));
  const { id: userId } = await desktop.call("account.get", {});
  const client = { clientKind: "web" } as const;
  // A second sign-in of the same person, separate from the desktop's, so the two count as
  // different devices.
  const page = window(services.accounts.startSession(userId, client).token);
  // Made directly in the service, without a client that it came from, so it stands for an older
  // session. The next one is created by the page and belongs to it.
  const { id: old } = await services.sessions.create({ mode: "chat", userId });
  const { id: pages } = await page.call("sessions.create", { mode: "chat" });
  const [toldPage, told] = [page.hear("sessions.removed"), page.hear("prefs.changed")];
  const seen = async (from: typeof page) =>
    (await from.call("sessions.list", {})).map(({ id }) => id).sort();

  const path = ["remoteControl"];
  await desktop.call("prefs.set", { path, value: false });
  expect(told).toMatchObject([{ remoteControl: false }]);
  await expect.poll(() => toldPage).toEqual([{ id: old }]);
  // The older session now belongs to the desktop, which made the change, and the page keeps just
  // its own.
  expect(await seen(desktop)).toEqual([old]);
  expect(await seen(page)).toEqual([pages]);
  await desktop.call("prefs.reset", { path });
  expect(await seen(page)).toEqual([old, pages].sort());
});

test("preferences of a wrong shape, and connectors, are refused", async () => {
  const ada = await (await trialBackend()).person("ada");
  const set = (path: string[], value: unknown) => ada.call("prefs.set", { path, value });
  await expect(set(["connectors"], [])).rejects.toThrow("Customize › Connectors.");
  // A path below `connectors` is refused as well, since its first element decides.
  await expect(ada.call("prefs.reset", { path: ["connectors", "0"] })).rejects.toThrow("Customize");
  const refusal = { data: { code: "invalid_setting" } };
  await expect(set(["remoteControl"], "no")).rejects.toMatchObject(refusal);
  await expect(set(["nothing"], 1)).rejects.toMatchObject(refusal);
});
