import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { trialBackend } from "./trial-backend.ts";

test("a new admin's windows see everything at once, and a disabled person's nothing", async () => {
  const { person, services, errors } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const ada = await person("ada");
  const { id } = await ada.call("account.get", {});
  const path = ["hooks"];
  const hooks = { Stop: [{ hooks: [{ type: "command", command: "notify" }] }] };
  await root.call("settings.set", { path, value: hooks });
  const [settings, models, connectors] = [
    ada.hear("settings.changed"),
    ada.hear("models.changed"),
    ada.hear("mcp.changed"),
  ];
  expect(await ada.call("settings.get", {})).toMatchObject({ effective: { hooks: {} } });
  await root.call("users.update", { id, role: "admin" });
  expect(settings).toMatchObject([{ effective: { hooks } }]);
  await expect.poll(() => models).toHaveLength(1);
  expect(connectors).toHaveLength(1);
  expect((await ada.call("users.list", {})).map(({ role }) => role)).toEqual(["admin", "admin"]);

  const signedOut = ada.hear("auth.signedOut");
  await root.call("users.update", { id, disabled: true });
  expect(signedOut).toHaveLength(1);
  expect(settings).toHaveLength(1);
  const last = { data: { code: "last_admin" } };
  const own = await root.call("account.get", {});
  await expect(root.call("users.update", { id: own.id, role: "user" })).rejects.toMatchObject(last);

  await services.audit.idle();
  const { events } = await root.call("audit.list", { kind: "account", limit: 2 });
  expect(events.map(({ actor, target }) => [actor, target])).toEqual([
    ["root", "ada"],
    ["root", "ada"],
  ]);
  expect(errors).toEqual([]);
});

test("what a disabled person's agent does ends", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const ada = await person("ada");
  const { id } = await ada.call("account.get", {});
  const session = await ada.call("sessions.create", { mode: "chat" });
  const stop = vi.spyOn(services.chat, "stop");
  await root.call("users.update", { id, disabled: true });
  expect(stop).toHaveBeenCalledWith(session.id);
});

test("a deleted person is signed out, and their conversations are gone", async () => {
  const { person, services } = await trialBackend({ surface: "web" });
  const root = await person("root");
  const ada = await person("ada");
  const { id } = await ada.call("account.get", {});
  await ada.call("sessions.create", { mode: "chat" });
  const own = await root.call("account.get", {});
  await expect(root.call("users.delete", { id: own.id })).rejects.toThrow("your own account");

  const { dir } = services.claudeCode.scope(id);
  mkdirSync(dir, { recursive: true });
  writeFileSync(join(dir, ".credentials.json"), "{}");
  const ends = vi.spyOn(services.chat, "discard");
  ends.mockImplementation(async () => {
    // The person's client tries to come back while their conversations end.
    expect(() => services.accounts.signInAs(id, { clientKind: "web" })).toThrow("is disabled");
  });
  await root.call("users.delete", { id });
  expect(ends).toHaveBeenCalledOnce();
  await expect(ada.call("account.get", {})).rejects.toThrow("Sign in to continue.");
  expect(await services.sessions.list({ userId: id, limit: 9 })).toEqual([]);
  expect(await root.call("users.list", {})).toHaveLength(1);
  expect(existsSync(dir)).toBe(false);
});
