/*
 * Checks what a usage source offers and reports for each sort of provider. The settings, sessions
 * and database are real, while the ChatGPT status and the plan's allowance come from local
 * variables. The test changes these between reports, so the order of its steps matters.
 */
import type { ChatGptStatus } from "@velmora/protocol/rpc/contract/providers";
import { expect, onTestFinished, test } from "vitest";
import { trialServices } from "../trial-services.ts";
import { usageSource } from "./usage-source.ts";

/**
 * 300 minutes are five hours, and 10,080 are the seven days that the source compares with.
 */
const hours = { usedPercent: 10, windowMinutes: 300, resetsAt: null };
const week = { usedPercent: 40, windowMinutes: 10_080, resetsAt: 7 };
const status = { available: true, signedIn: true, signingIn: false } satisfies ChatGptStatus;

test("plans tell what is left of them, and metered providers what they cost", async () => {
  const { services, signUp, connect, errors, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const userId = connect({ token: await signUp("ada") }).connection.auth?.user.id ?? "";
  const baseUrl = "http://127.0.0.1:9";
  const types = ["chatgpt", "mistral-vibe", "anthropic", "ollama"];
  // Each provider's id is its type, so the first part of a ref picks the sort of provider. They
  // are disabled, which doesn't keep the source from reporting on them.
  const providers = types.map((type) => ({ id: type, type, name: type, baseUrl, enabled: false }));
  await services.settings.set("global", ["providers"], providers);
  await services.settings.set("global", ["pricing", "ollama/big"], { input: 1, output: 1 });

  // The replaced methods below read these two at each call, so a new value takes effect with the
  // next report.
  let plan = "plus";
  let allowance: Awaited<ReturnType<typeof services.providers.planUsage>> = null;
  const limits = { primary: hours, secondary: week };
  const source = usageSource({
    ...services,
    chatGpt: { status: async () => ({ ...status, plan, limits }) },
    providers: { planUsage: async () => allowance },
  });
  const refs = ["chatgpt/a", "anthropic/a", "ollama/a", "ollama/big", "gone/a"];
  // "ollama/a" is left out because neither its provider's type nor a price speaks for it;
  // "ollama/big" has a price. No provider or price exists for "gone/a".
  expect(refs.filter((ref) => source.offered(ref))).toEqual([
    "chatgpt/a",
    "anthropic/a",
    "ollama/big",
  ]);
  expect(await source.report("talk", "gone/a")).toBeNull();

  const weekly = { minutes: 10_080, usedPercent: 40, resetsAt: 7 };
  const all = [{ minutes: 300, usedPercent: 10, resetsAt: null }, weekly];
  expect(await source.report("talk", "chatgpt/a")).toEqual({
    provider: "ChatGPT Plan",
    plan: "Plus",
    windows: all,
  });
  // Begins with "pro", so the five-hour window is dropped and only the week remains.
  plan = "prolite";
  expect(await source.report("talk", "chatgpt/a")).toMatchObject({ windows: [weekly] });

  expect(await source.report("talk", "mistral-vibe/a")).toEqual({
    provider: "Mistral Vibe",
    notes: ["Mistral doesn’t report this plan’s allowance to this key."],
  });
  // A share above 100 is passed on as it is, not cut to 100.
  allowance = { usedPercent: 120, resetsAt: 9, overage: true };
  expect(await source.report("talk", "mistral-vibe/a")).toMatchObject({
    windows: [{ name: "Monthly allowance", minutes: null, usedPercent: 120, resetsAt: 9 }],
    notes: [expect.stringContaining("Pay-as-you-go is on")],
  });

  // The session must really be stored, because the report finds the person through its row.
  const { id: sessionId } = await services.sessions.create({ mode: "chat", userId });
  const made = { providerId: "anthropic", modelId: "a", userId, mode: "chat" } as const;
  const cost = { durationMs: 5, costUsd: 2, costEstimated: true };
  // Only these pictures belong to the session that is asked about, at a cost of 2. The sounds cost
  // another 2 elsewhere, which makes 4 for the day and the week. The video has no cost and only
  // sets `unpriced`.
  services.recordMediaUsage.images({ ...made, ...cost, sessionId, images: 2 });
  services.recordMediaUsage.sounds({ ...made, ...cost, sessionId: "other", seconds: 3, chars: 9 });
  const clip = { ...made, ...cost, costUsd: null, sessionId: "other" };
  services.recordMediaUsage.videos({ ...clip, videos: 1, videoSeconds: 8 });
  expect(await source.report(sessionId, "anthropic/a")).toEqual({
    provider: "Anthropic",
    cost: { session: 2, today: 4, week: 4, unpriced: true },
  });
  // Each of the three rows was marked as estimated, even the video without a cost, hence the 3.
  const kept = services.database.all(
    `SELECT sum(images) AS images, sum(videos) AS videos, sum(video_seconds) AS videoSeconds,
      sum(audios) AS audios, sum(audio_seconds) AS audioSeconds, sum(audio_chars) AS audioChars,
      sum(cost_estimated) AS estimated FROM usage_events`,
  );
  expect(kept).toEqual([
    {
      images: 2,
      videos: 1,
      videoSeconds: 8,
      audios: 1,
      audioSeconds: 3,
      audioChars: 9,
      estimated: 3,
    },
  ]);
  // Nothing but text counts towards what a person may use.
  expect((await services.usageLimits.status(userId)).unpriced).toBe(0);
  expect(errors).toEqual([]);
});
