import { expect, test, vi } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialUpdater } from "../../updates/trial-updater.ts";
import { trialBackend } from "./trial-backend.ts";

const PACE = { VELMORA_AUTO_UPDATE_WATCH_MS: "20", VELMORA_AUTO_UPDATE_QUIET_MS: "20" };

/** A server with a newer version, an admin, and a person whose questions take long. */
async function start() {
  const { updater, env } = await trialUpdater();
  updater.newest.stable = "99.0.0";
  const { person, services } = await trialBackend({ surface: "web", env: { ...env, ...PACE } });
  const [root, ada] = [await person("root"), await person("ada")];
  const model = await trialServer([{ text: "Well" }, { fault: "silence" }]);
  const baseUrl = model.url("openai-compatible");
  const provider = { id: "local", type: "openai-compatible", name: "Ours", baseUrl } as const;
  await root.call("providers.save", provider);
  const { id } = await ada.call("sessions.create", { mode: "chat", model: "local/scripted" });
  const { autoUpdate } = services;
  if (!autoUpdate) return expect.unreachable();
  return {
    updater,
    autoUpdate,
    root,
    ada,
    ask: () => ada.call("chat.send", { sessionId: id, parts: [{ type: "text", text: "Hi" }] }),
    stop: () => ada.call("chat.stop", { sessionId: id }),
  };
}

test("an admin updates the server, and a failed update lets work go on", async () => {
  const { updater, autoUpdate, root, ada, ask } = await start();
  await root.call("settings.set", { path: ["server", "autoUpdate"], value: false });
  expect(await root.call("server.updates", {})).toMatchObject({
    latest: { version: "99.0.0" },
    install: "updater",
    auto: { enabled: false, state: "idle" },
  });

  const heard = ada.hear("server.updating");
  updater.refusal = { status: 500, error: "No disk space" };
  await expect(root.call("server.update", {})).rejects.toMatchObject({
    data: { code: "updater_failed" },
    message: "No disk space",
  });
  const [begins, ends] = [true, false].map((installing) => ({ installing, version: "99.0.0" }));
  expect(heard.splice(0)).toEqual([begins, ends]);

  updater.refusal = null;
  expect(await root.call("server.update", {})).toMatchObject({ job: { state: "pulling" } });
  await expect(ask()).rejects.toMatchObject({ data: { code: "updating" } });
  updater.job = { state: "failed", message: "The image is broken" };
  await autoUpdate.tick();
  expect(heard).toEqual([begins, ends]);
  expect((await root.call("server.updates", {}))?.auto?.error).toBe("The image is broken");
  await ask();
});

test("a server updates itself once nobody is at work", async () => {
  const { updater, autoUpdate, root, ada, ask, stop } = await start();
  const heard = ada.hear("server.updating");
  await ask();
  autoUpdate.start(0);
  await vi.waitFor(() => expect(updater.orders).toEqual(["/pull"]));
  updater.job = { state: "idle", pulledAt: 1 };
  const waitingFor = { turns: 1, background: 0 };
  await vi.waitFor(async () =>
    expect(await root.call("server.updates", {})).toMatchObject({
      auto: { state: "waiting", version: "99.0.0", waitingFor },
    }),
  );
  await stop();
  await vi.waitFor(() => expect(updater.orders).toEqual(["/pull", "/update?pull=false"]));
  expect(heard).toEqual([{ installing: true, version: "99.0.0" }]);
  await expect(ask()).rejects.toMatchObject({ data: { code: "updating" } });
});

test("a desktop leaves its updates to the app", async () => {
  const { person } = await trialBackend();
  const owner = await person("owner");
  expect(await owner.call("server.updates", {})).toBe(null);
  await expect(owner.call("server.update", {})).rejects.toMatchObject({
    data: { code: "not_supported" },
    message: "This app updates itself: see Settings › System.",
  });
});
