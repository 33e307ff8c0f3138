/*
 * Plays out the account handlers with several windows on one backend. Windows opened with the same
 * token share a sign-in, while each login makes a new one, and the tests rest on that difference.
 * They follow what a changed password, a new picture or a removed device does to the window that
 * asked, to its siblings and to other sign-ins.
 */
import { NO_LENDING } from "@velmora/protocol/device-lending";
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

const device = { id: "0b51a3f4-7f0e-4f43-9b0c-0d5e0c2f7a11", name: "Laptop", platform: "linux" };

test("a new password frees the windows of its sign-in, and signs the others out", async () => {
  const { person, window } = await trialBackend({ surface: "web" });
  const admin = await person("root");
  const account = { username: "ada", name: "Ada", role: "user" } as const;
  const { temporaryPassword } = await admin.call("users.create", account);
  const signIn = { username: "ada", password: temporaryPassword, clientKind: "web" } as const;
  const first = window();
  const { token } = await first.call("auth.login", signIn);
  // Shares the sign-in of the first window through its token, whereas the window below logs in by
  // itself and gets a separate one.
  const sameSignIn = window(token);
  const elsewhere = window();
  await elsewhere.call("auth.login", signIn);
  // The account still has its temporary password, so even a harmless preference is refused until
  // that is replaced.
  const due = { data: { code: "password_change_required" } };
  await expect(
    sameSignIn.call("prefs.set", { path: ["callMe"], value: "A" }),
  ).rejects.toMatchObject(due);

  const wrong = { current: "not it", next: "correct horse" };
  const refusal = {
    message: "The current password is wrong.",
    data: { code: "invalid_credentials" },
  };
  await expect(first.call("account.changePassword", wrong)).rejects.toMatchObject(refusal);
  await first.call("account.changePassword", { ...wrong, current: temporaryPassword });
  // This window didn't change the password itself. It is freed because it belongs to the same
  // account and its sign-in is the one that was kept.
  await sameSignIn.call("prefs.set", { path: ["callMe"], value: "A" });
  await expect(elsewhere.call("account.get", {})).rejects.toThrow("Sign in to continue.");

  // Unlike a changed password, this spares no sign-in, not even the one that asks.
  await first.call("account.logoutEverywhere", {});
  await expect(first.call("account.get", {})).rejects.toThrow("Sign in to continue.");
});

test("a person can't take somebody else's picture for their own", async () => {
  const { person, signUp, window, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const token = await signUp("ada");
  const ada = window(token);
  const told = window(token).hear("account.changed");
  const { sha256: avatar } = await services.blobs.put(Buffer.from("picture"), "image/png");
  const gone = "That attachment no longer exists.";
  // The picture is stored, but Ada has no access to it yet. The refusal reads as if it were gone,
  // and the same call succeeds once access is granted.
  await expect(ada.call("account.update", { avatar })).rejects.toThrow(gone);
  services.blobAccess.grant((await ada.call("account.get", {})).id, avatar);
  await ada.call("account.update", { avatar, name: "Ada L." });
  // Exactly one event is expected, so the refused update above must have announced nothing.
  expect(told).toMatchObject([{ avatar, name: "Ada L." }]);
  expect((await ada.call("auth.status", {})).user).toMatchObject({ name: "Ada L." });
  expect((await root.call("account.get", {})).avatar).toBeNull();
});

test("a removed device loses its own sign-in and its link", async () => {
  const { signUp, window, services } = await trialBackend({ surface: "web" });
  const token = await signUp("ada");
  const desktop = window(token);
  const page = window(token);
  const { id: userId } = await page.call("account.get", {});
  const extension = { client: { clientKind: "extension" } } as const;
  const own = services.accounts.startSession(userId, extension.client);
  const panel = window(own.token, extension);
  const signInId = services.accounts.authenticate(own.token)?.sessionId ?? null;
  const browser = { id: "browser", name: "Chrome", platform: "chrome-extension" };
  // Ties the browser to the extension's own sign-in. Removing the device later ends that sign-in,
  // and not the one the page uses.
  services.devices.register(userId, browser, signInId);

  // Plays the open links: info answers a link as long as the id is in the set, and close takes it
  // out.
  const linked = new Set([browser.id]);
  const lent = { services: ["browser"], lending: NO_LENDING };
  const link = { ...lent, home: null, sep: "/", os: null, app: null } as const;
  services.deviceLinks.info = (_userId, id) => (linked.has(id) ? link : null);
  services.deviceLinks.close = (_userId, id) => void linked.delete(id);

  expect(await desktop.call("devices.register", device)).toMatchObject({
    ...device,
    current: true,
  });
  const devices = await page.call("account.devices", {});
  expect(devices).toHaveLength(2);
  // Online, because the desktop window registered this device on its connection; not current,
  // because the page is asking.
  expect(devices.find(({ id }) => id === device.id)).toMatchObject({
    online: true,
    current: false,
  });
  // No connection carries this device id, so it counts as online through its link alone.
  expect(devices.find(({ id }) => id === browser.id)).toMatchObject({ online: true, ...lent });

  await page.call("account.removeDevice", { id: browser.id });
  expect(linked.size).toBe(0);
  await expect(panel.call("account.get", {})).rejects.toThrow("Sign in to continue.");
  expect(await page.call("account.devices", {})).toMatchObject([{ id: device.id }]);
});
