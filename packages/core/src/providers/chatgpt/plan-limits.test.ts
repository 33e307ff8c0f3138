import { expect, test } from "vitest";
import { observedWindows, usageWindows } from "./plan-limits.ts";

test.each([
  [{ used_percent: "12.5", reset_at: 1_700_000_000 }, 1_700_000_000_000],
  [{ used_percent: 12.5, reset_at: 1_700_000_000_000 }, 1_700_000_000_000],
  [{ used_percent: 12.5, reset_at: 0, reset_after_seconds: "60" }, 61_000],
  [{ used_percent: 12.5 }, null],
])("reads when a usage window starts again: %j", (window, resetsAt) => {
  const { limits } = usageWindows({ rate_limit: { secondary_window: window } }, 1000);
  expect(limits).toEqual({ secondary: { usedPercent: 12.5, windowMinutes: null, resetsAt } });
});

test("a reply's headers tell it too, as a wait or as a time", () => {
  const headers = new Headers({
    "x-codex-primary-used-percent": "12",
    "x-codex-primary-reset-after-seconds": "60",
    "x-codex-secondary-used-percent": "40",
    "x-codex-secondary-reset-at": "1700000000",
  });
  expect(observedWindows(headers, 1000)).toMatchObject({
    primary: { resetsAt: 61_000 },
    secondary: { resetsAt: 1_700_000_000_000 },
  });
});
