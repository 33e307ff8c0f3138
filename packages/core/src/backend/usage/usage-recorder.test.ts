/*
 * Records three requests of equal size through the real services, then compares the stored costs
 * and the person's totals for the day.
 */
import { expect, onTestFinished, test } from "vitest";
import { madeModel } from "../../agent/chat/made-model.ts";
import { trialServices } from "../trial-services.ts";

test("a request costs an admin's price, else the published one, and counts for its person", async () => {
  const { services, signUp, connect, errors, end } = await trialServices({ surface: "web" });
  onTestFinished(end);
  const { settings, recordUsage, usageLimits, database } = services;
  const userId = connect({ token: await signUp("ada") }).connection.auth?.user.id ?? "";
  const provider = { id: "api", type: "openai", name: "API", baseUrl: "http://127.0.0.1:9" };
  await settings.set("global", ["providers"], [provider]);
  await settings.set("global", ["pricing", "api/own"], { input: 1, output: 2 });
  await settings.set("global", ["limits", "tokensPerDay"], 10_000_000);

  // One model has an admin's price, one only a published price, and one neither.
  for (const modelId of ["own", "gpt-6-astra", "unknown"]) {
    const { info } = madeModel(() => [], { ref: `api/${modelId}`, providerId: "api", modelId });
    const usage = { input: 1_000_000, output: 1_000_000 };
    recordUsage({ model: info, sessionId: "talk", userId, mode: "chat", usage });
  }
  const rows = database.all<{ cost: number | null }>(
    "SELECT cost_usd AS cost FROM usage_events ORDER BY rowid",
  );
  // Prices are per million tokens, so the first costs 1 + 2 = 3. The last is null rather than 0,
  // as its cost isn't known.
  expect(rows.map(({ cost }) => cost)).toEqual([3, 95, null]);
  const { rows: limits, unpriced } = await usageLimits.status(userId);
  // Three requests of 2,000,000 tokens each: the one without a price still counts towards the
  // token limit.
  expect(limits).toMatchObject([{ key: "tokensPerDay", used: 6_000_000 }]);
  expect(unpriced).toBe(1);
  expect(errors).toEqual([]);
});
