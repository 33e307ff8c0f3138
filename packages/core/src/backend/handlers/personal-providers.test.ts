/*
 * Follows one provider on a person's computer from being found to being removed, through three
 * windows: the desktop app, a browser tab of the same person, and another person. A trial device
 * answers for the computer over its link. The steps depend on their order, since what a tab may do
 * changes once the desktop app has saved the provider.
 */
import { newPersonalProviderId } from "@velmora/protocol/models";
import { expect, test } from "vitest";
import { trialServer } from "../../providers/trial-server.ts";
import { trialDevice } from "../../workspaces/devices/trial-device.ts";
import { trialBackend } from "./trial-backend.ts";

test("models on a person's computer are added there, changed anywhere, and nobody else's", async () => {
  const server = await trialServer();
  const { person, signUp, window, services } = await trialBackend({ surface: "web" });
  await signUp("root");
  const token = await signUp("ada");
  const client = { clientKind: "desktop", deviceId: "laptop" } as const;
  // Both of Ada's windows share one token; just the first says that it is the desktop app on
  // `laptop`.
  const [desktop, tab, bob] = [window(token, { client }), window(token), await person("bob")];
  const baseUrl = server.url("openai-compatible");
  const found = { type: "openai-compatible", baseUrl, label: "Mine" } as const;
  const id = newPersonalProviderId();
  const { id: userId } = await tab.call("account.get", {});
  trialDevice((socket) => services.deviceLinks.attach(userId, "laptop", socket), {
    hello: { services: ["runner", "http"] },
    lending: { http: [{ id, baseUrl }] },
    answers: {
      "providers.detect": () => [found, { ...found, baseUrl: "http://127.0.0.1:1" }],
    },
  });

  const draft = { id, type: found.type, name: "Mine", baseUrl };
  const only = { message: expect.stringContaining("added from the desktop app there") };
  // The id is new and a tab sits at no computer, so the save is refused.
  await expect(tab.call("personalProviders.save", draft)).rejects.toMatchObject(only);
  expect(await desktop.call("personalProviders.detect", {})).toHaveLength(2);
  expect((await desktop.call("personalProviders.test", draft)).models).toHaveLength(1);
  expect(await desktop.call("personalProviders.save", draft)).toMatchObject({ online: true });
  // Two servers were found before; the one saved since is left out, so one remains.
  expect(await desktop.call("personalProviders.detect", {})).toMatchObject([
    { baseUrl: "http://127.0.0.1:1" },
  ]);
  // The id is known by now, so the tab may change it, and the provider stays on `laptop`.
  await tab.call("personalProviders.save", { ...draft, name: "Renamed" });
  expect(await tab.call("personalProviders.list", {})).toMatchObject([
    { name: "Renamed", deviceId: "laptop" },
  ]);

  const ref = `${id}/scripted`;
  expect((await tab.call("models.list", {})).map((model) => model.ref)).toEqual([ref]);
  expect(await bob.call("models.list", {})).toEqual([]);
  const gone = { data: { code: "invalid_request" } };
  // For Bob, removing Ada's provider fails as an invalid request.
  await expect(bob.call("personalProviders.remove", { id })).rejects.toMatchObject(gone);
  const shared = tab.call("personalProviders.probeTools", { ref: "openai/gpt" });
  await expect(shared).rejects.toThrow("Only your own models can be tested here.");
  const media = desktop.call("personalImageProviders.detect", {});
  // The trial device has no answer for `images.detect`, which reaches the person as advice to
  // update.
  await expect(media).rejects.toThrow("Update the desktop app on this computer");
  await tab.call("personalProviders.remove", { id });
  expect(await tab.call("personalProviders.list", {})).toEqual([]);
});
