/*
 * Tests that a host stays responsive while another process floods its relay and session. One
 * person's long reply runs throughout, and the pauses of this thread are measured from before it
 * starts. The script reports twice: the host lets its guest in after the first message, and the
 * limits are checked after the second.
 */
import { fork } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import type { Part } from "@velmora/protocol/messages";
import { expect, onTestFinished, test } from "vitest";
import { trialHost, until } from "./trial-guests.ts";

const words = (text: string): Part[] => [{ type: "text", text }];

/** How long this thread worked since then, whatever else the machine does meanwhile. */
function workedMs(since: NodeJS.CpuUsage): number {
  // Given in microseconds, so dividing by 1000 makes milliseconds.
  const { user, system } = process.threadCpuUsage(since);
  return (user + system) / 1000;
}

/** The longest time that the event loop was at one thing. */
function watchPauses() {
  let longest = 0;
  let before = process.threadCpuUsage();
  // The timer can't fire while something holds the thread, so the processor time between two ticks
  // is about the length of one such stretch.
  const timer = setInterval(() => {
    longest = Math.max(longest, workedMs(before));
    before = process.threadCpuUsage();
  }, 1);
  onTestFinished(() => clearInterval(timer));
  return () => longest;
}

/** A tenth of a second, or what a slow machine needs to copy a file's text a few times. */
function shortPauseMs(): number {
  const before = process.threadCpuUsage();
  for (let time = 0; time < 5; time++) Buffer.from("a".repeat(16 * 1024 * 1024));
  return Math.max(100, workedMs(before));
}

test("whatever strangers and guests send, others’ replies go on, and people still get in", async () => {
  // The waits add up to 5000 times 20, or 100,000. In milliseconds that outlasts the test's own
  // limit of 90 seconds, so the reply is still running at the end.
  const story = Array(5000)
    .fill([{ text: "word " }, { wait: 20 }])
    .flat();
  const { relay, person, services, guest } = await trialHost([
    { match: { last: "story" }, reply: story },
  ]);
  const [ada, carl] = [await person("Ada"), await person("Carl")];
  const model = { mode: "chat", model: "ours/scripted" } as const;
  const { id: sessionId } = await ada.call("sessions.create", model);
  const { url } = await ada.call("coop.invite", { sessionId });
  const file = await ada.call("files.upload", {
    ...{ sessionId, name: "big.bin", mime: "application/octet-stream" },
    dataBase64: randomBytes(12 * 1024 * 1024).toString("base64"),
  });

  const own = await carl.call("sessions.create", model);
  await carl.call("sessions.subscribe", { id: own.id });
  const events = carl.hear("session.event");
  const script = new URL("trial-hostile-guests.ts", import.meta.url);
  // Runs in a process of its own, so that its work doesn't count towards this thread's pauses.
  const hostile = fork(script, [relay.url, url, file.blob]);
  onTestFinished(() => void hostile.kill());
  const longestPause = watchPauses();
  await carl.call("chat.send", { sessionId: own.id, parts: words("Tell a story.") });

  await once(hostile, "message");
  const state = await ada.call("coop.state", { sessionId });
  const knockId = state?.knocking.find(({ name }) => name === "Guest")?.id ?? "";
  await ada.call("coop.admit", { sessionId, knockId, allow: true });
  // Counted before the second wait, so that only events which arrive after the guest was let in
  // prove that the reply goes on.
  const heard = events.length;
  await once(hostile, "message");
  await until(() => expect(events.length).toBeGreaterThan(heard));
  expect(longestPause()).toBeLessThan(shortPauseMs());
  expect(process.memoryUsage().rss).toBeLessThan(1.5e9);
  // A newcomer with the same link must still get through to the host after all this.
  await until(async () => (await guest("Friend").connect(url)).hello());
  expect(services.chat.isRunning(own.id)).toBe(true);
}, 90_000);
