/*
 * Checks the dependencies handed to the media makers against trial sessions rather than a real
 * backend. The first test runs downloads through a table of settings and hosts, and tells by the
 * answer whose fetch did the work. The second follows one session through the lookups a maker
 * does: owner and mode, preferred models, then the start of the turn. Its order matters, since the
 * turn start is read once before and once after messages are stored.
 */
import { expect, test } from "vitest";
import { newMessage } from "../../sessions/new-message.ts";
import { trialSessions } from "../chat/trial-sessions.ts";
import { audioDependencies, imageDependencies } from "./media-dependencies.ts";

test("results come from the local network only where that is allowed, and never from this machine", async () => {
  const { services } = await trialSessions({ fetch: async () => new Response("ours") });
  // The third row lets the backend reach a private address because the setting is filled in. The
  // fourth needs no setting, because the person's own computer does the fetching. The last has
  // both permissions and is still refused, as loopback is never allowed.
  const cases: [env: string, computer: boolean, host: string, answer: string][] = [
    ["", false, "93.184.215.14", "ours"],
    ["", false, "192.168.1.7", "a private network address"],
    ["1", false, "192.168.1.7", "ours"],
    ["", true, "192.168.1.7", "theirs"],
    ["1", true, "127.0.0.1", "this machine"],
  ];
  for (const [allowed, computer, host, answer] of cases) {
    // The setting is read when the dependencies are built, so each case builds its own.
    const env = { VELMORA_IMAGE_DOWNLOAD_PRIVATE: allowed };
    const platform = { ...services.platform, env };
    const { download } = imageDependencies({ ...services, platform });
    const { signal } = new AbortController();
    const through = computer ? async () => new Response("theirs") : undefined;
    // Bytes and errors both become text here, so one check covers downloads and refusals alike.
    const outcome = await download(`http://${host}/a.png`, signal, through).then(
      (bytes) => Buffer.from(bytes).toString(),
      String,
    );
    expect(outcome).toContain(answer);
  }
});

test("a maker of media knows whose session it is, what they like and when their turn began", async () => {
  const { services, session, userId } = await trialSessions();
  const { sessions, prefs } = services;
  prefs.set(userId, ["models"], { image: "own/paint", music: "own/band" });
  const { id } = await session({ temporary: "private" });
  const images = imageDependencies(services);
  expect(await images.session(id)).toEqual({ userId, mode: "chat", temporary: true });
  await expect(images.session("gone")).rejects.toThrow("Session gone not found");
  expect([images.preferred(userId), images.preferred(null)]).toEqual(["own/paint", undefined]);
  const { preferred } = audioDependencies(services);
  // The music choice must not leak into speech, for which nothing was chosen.
  expect([preferred(userId, "music"), preferred(userId, "speech")]).toEqual([
    "own/band",
    undefined,
  ]);

  // With no message yet there is no turn, which reads as 0.
  expect(await images.turnStart(id)).toBe(0);
  const said = newMessage(id, { id: "asked", role: "user", parts: [] });
  await sessions.appendMessage({ ...said, createdAt: 5 });
  // A note to the model in the middle of the turn doesn't begin another.
  await sessions.appendMessage({ ...said, id: "note", kind: "context", createdAt: 9 });
  // The note at 9 comes later, but the turn still counts from the question at 5.
  expect(await images.turnStart(id)).toBe(5);
});
