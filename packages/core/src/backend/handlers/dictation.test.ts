/*
 * Sends made sound through the dictation calls of a trial backend and checks who gets the text and
 * when a dictation is over. The trial speech service answers with the length of each recording, so
 * the text itself shows how the sound was divided. start must save that service and choose it as
 * the source before a dictation begins.
 */
import { SpeechToText } from "@velmora/testkit/media-server/speech-to-text";
import { expect, test } from "vitest";
import { madeQuiet, madeSound } from "../../dictation/made-sound.ts";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import { trialBackend } from "./trial-backend.ts";

async function start(surface: "desktop" | "web" = "web") {
  // Two seconds of sound come back as "2 seconds.", whatever they hold.
  const service = new SpeechToText(({ seconds }) => `${Math.round(seconds)} seconds.`);
  const server = await trialMediaServer(service);
  const { person, signUp, window } = await trialBackend({ surface });
  const root = await person("root");
  const box = {
    id: "box",
    type: "openai-speech",
    preset: "speaches",
    name: "Whisper box",
  } as const;
  await root.call("imageProviders.save", {
    ...box,
    baseUrl: server.url,
    apiKey: "sk-box",
    models: ["whisper-small"],
  });
  // Without a choice it would be the model that comes with Velmora, which is a long download.
  const source = "media:box:whisper-small";
  await root.call("settings.set", { path: ["dictation", "source"], value: source });
  const token = await signUp("ada");
  return { service, root, token, window };
}

test("speech comes back as text, to the window that was spoken to", async () => {
  const { service, root, token, window } = await start();
  // Both windows use ada's token, so what sets them apart is the connection and not the person.
  const [ada, other] = [window(token), window(token)];
  const [heard, elsewhere] = [ada.hear("dictation.update"), other.hear("dictation.update")];
  const { id, live } = await ada.call("dictation.start", { language: "auto" });
  expect(live).toBe(false);
  // The second of quiet parts the speech into two recordings. Sent as one, it would not read "2
  // seconds. 1 seconds."
  const speech = [madeSound(2000), madeQuiet(1000), madeSound(1000)];
  for (const [seq, sound] of speech.entries()) {
    const pcm = sound.toString("base64");
    expect(await ada.call("dictation.audio", { id, seq, pcm })).toEqual({ ok: true });
  }
  // Another window is told that the dictation has ended, though it still runs: ada's own stop
  // afterwards gets the text.
  await expect(other.call("dictation.stop", { id })).rejects.toMatchObject({
    data: { code: "not_found" },
    message: "That dictation has ended.",
  });
  expect(await ada.call("dictation.stop", { id })).toEqual({ text: "2 seconds. 1 seconds." });
  expect(heard.at(-1)).toEqual({ id, text: "2 seconds. 1 seconds." });
  expect(elsewhere).toEqual([]);
  const key = service.recordings[0]?.request.headers.get("authorization");
  expect(key).toBe("Bearer sk-box");

  await root.call("settings.set", { path: ["dictation", "enabled"], value: false });
  await expect(ada.call("dictation.start", { language: "auto" })).rejects.toMatchObject({
    data: { code: "unavailable", fix: "settings/general" },
  });
});

test("a dictation ends with the sign-in", async () => {
  const { root } = await start("desktop");
  const { id } = await root.call("dictation.start", { language: "auto" });
  const sound = { id, seq: 0, pcm: madeSound(100).toString("base64") };
  await root.call("dictation.audio", sound);
  await root.call("auth.logout", {});
  // Signed in again, root is refused because of the old dictation and not for want of a sign-in.
  await root.call("auth.localSignIn", { clientKind: "desktop" });
  await expect(root.call("dictation.audio", { ...sound, seq: 1 })).rejects.toThrow(
    "That dictation has ended.",
  );
});
