/*
 * Checks how often a job's progress is told, how the remaining time is worked out, and which
 * previews are shrunk or dropped. The reporter gets a clock that moves only when a test calls
 * `pass`, so the limits on timing are exact and nothing waits. Each emitted report lands in
 * `told`, whose length shows what was held back.
 */
import type { RunEvent } from "@velmora/protocol/domain";
import type { ImageProgress } from "@velmora/protocol/images";
import { madePng } from "@velmora/testkit/media-server/made-png";
import sharp from "sharp";
import { expect, test } from "vitest";
import { ProgressReporter, shrinkPreview } from "./progress-reporter.ts";

function reporting() {
  // Read through the closure that the reporter is given, so `pass` takes effect at its next look
  // at the time.
  let now = 1_000_000;
  const told: ImageProgress[] = [];
  const emit = (event: RunEvent) => {
    if (event.type === "tool_progress") told.push(event.progress);
  };
  const call = { messageId: "m", callId: "c", emit };
  return {
    reporter: new ProgressReporter(call, { count: 1 }, () => now),
    pass: (ms: number) => {
      now += ms;
    },
    told,
  };
}

test("the time that is left follows from the steps so far", () => {
  const { reporter, pass, told } = reporting();
  for (const step of [1, 2, 3]) {
    reporter.update({ phase: "generating", step, steps: 20 });
    pass(1000);
  }
  // Two steps must be done since the first one seen. At step 3 that took 2000 ms, so 1000 ms for
  // each of the 17 left.
  expect(told.map(({ etaMs }) => etaMs)).toEqual([undefined, undefined, 17_000]);
  // A second pass over the picture begins anew, and says nothing of the time.
  reporter.update({ step: 0 });
  // Step 0 lies before the first one seen, so no new time is worked out and the merged progress
  // keeps the old one.
  expect(told.at(-1)).toMatchObject({ step: 0, etaMs: 17_000, count: 1 });
});

test("steps are told twice a second, and previews once", async () => {
  const { reporter, pass, told } = reporting();
  reporter.update({ step: 1 });
  pass(200);
  reporter.update({ step: 2, fraction: 0.5 });
  // Only 200 ms have passed, so step 2 is merged but not reported; the next `tell` brings it
  // along.
  expect(told).toHaveLength(1);
  reporter.tell({ phase: "finishing" });
  expect(told.at(-1)).toMatchObject({ phase: "finishing", step: 2, fraction: 0.5 });
  const preview = (data: string) => reporter.preview({ mime: "image/png", data });
  await preview("first");
  pass(600);
  await preview("second");
  // The second preview comes 600 ms after the first and is dropped, without a report.
  expect(told).toHaveLength(3);
  pass(400);
  // Too large to be worth the work.
  await preview("x".repeat(16_000_001));
  // The second is over, so this one is tried and a report goes out, but with the last preview that
  // worked.
  expect(told.at(-1)?.preview?.data).toBe("first");
});

test("a large preview is shrunk", async () => {
  // Noise compresses badly, which keeps the PNG above the size that would pass unchanged.
  const noise = { type: "gaussian", mean: 128, sigma: 60 } as const;
  const create = { width: 1024, height: 768, channels: 3, background: "#000", noise } as const;
  const large = await sharp({ create }).png().toBuffer();
  const shrunk = await shrinkPreview({ mime: "image/png", data: large.toString("base64") });
  const { width, height } = await sharp(Buffer.from(shrunk?.data ?? "", "base64")).metadata();
  expect([width, height]).toEqual([512, 384]);
  // The padding pushes the data past that size, so the check on pixels is reached: 6 million
  // against 4 million allowed.
  const many = Buffer.concat([madePng(3000, 2000), Buffer.alloc(200_000)]).toString("base64");
  expect(await shrinkPreview({ mime: "image/png", data: many })).toBeUndefined();
});
