import { expect, test } from "vitest";
import { type GrepFindings, joinFindings } from "./grep.ts";

const part = (findings: Partial<GrepFindings>): GrepFindings => ({
  files: [],
  lines: [],
  numFiles: 1,
  numMatches: 2,
  truncated: false,
  ...findings,
});
const totals = { numFiles: 2, numMatches: 4 };

test("lines found by several workers end at the first gap or at the limit", () => {
  const join = (truncated: boolean, headLimit?: number) =>
    joinFindings([part({ lines: ["a:1", "a:2"], truncated }), part({ lines: ["b:1", "b:2"] })], {
      pattern: "",
      outputMode: "content",
      headLimit,
    });
  expect(join(false, 4)).toEqual({
    lines: ["a:1", "a:2", "b:1", "b:2"],
    truncated: false,
    ...totals,
  });
  expect(join(false, 3)).toEqual({ lines: ["a:1", "a:2", "b:1"], truncated: true, ...totals });
  expect(join(true)).toEqual({ lines: ["a:1", "a:2"], truncated: true, ...totals });
});

test("files found by several workers are sorted by age together", () => {
  const file = (path: string, changed: number) => part({ files: [{ path, changed, count: 2 }] });
  const found = joinFindings([file("old", 1), file("new", 2)], { pattern: "", headLimit: 1 });
  expect(found).toEqual({ files: ["new"], truncated: true, ...totals });
});
